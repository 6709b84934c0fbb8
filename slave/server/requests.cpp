#include "slave/server/requests.h"

#include <exception>
#include <string_view>

#include "pellix/link/host_names.h"
#include "slave/folders/folder_tools.h"
#include "slave/server/file_requests.h"
#include "slave/server/job_folder.h"

using Zavuv::Env_ExceptionX;

// ---- Who holds the slave ----

// Its folder must not take the place of the control file of a job without a name.
static bool IsJobName(const std::string& name) { return IsPlainFileName(name) && name != "Pellix_temp.pxq"; }

static void RCP_HandleAcquire(const RCP_Question& question, RCP_Reply& reply) {
  const auto& [address, firstText, jobName] = question.caller.sender;
  reply.endsConnection = true;  // unless he gets it
  if (address == 0) throw RCP_ExceptionX();
  if (!jobName.empty() && !IsJobName(jobName)) throw RCP_BadFileNameX();
  if (!RCP_TryAcquireMaster(question.caller)) {
    const RCP_Holder holder = RCP_GetMaster();
    throw RCP_SlaveIsBusyX(holder.address, holder.jobName);
  }
  reply.endsConnection = false;
  reply.master = Net_FormatAddress(address);
  reply.job = jobName;
  reply.status = "Acquired by a master";
}

static void RCP_HandleRelease(const RCP_Question& question, RCP_Reply& reply) {
  reply.endsConnection = true;
  if (!RCP_ReleaseMaster(question.caller)) RCP_DemandMaster(question.caller);
  reply.master = reply.job = "None";
  reply.status = "Released from last master";
}

// ---- The render ----

static void RCP_HandleStop(const RCP_Question& question, RCP_Reply& reply, Rs_Renderer& renderer) {
  reply.endsConnection = true;
  RCP_DemandMaster(question.caller);
  renderer.Stop();
}

static void CommenceRendering(const RCP_Question& question, RCP_Reply& reply, Rs_Renderer& renderer) {
  reply.status = "Error while commencing/continuing rendering";
  renderer.Render(RCP_GetJobFolder(RCP_DemandMaster(question.caller)));
  reply.status = "Rendering";
}

// Whoever asks may see how the job is, but not take it for his own.
static void ReportRenderStatus(const RCP_Question& question, RCP_Reply& reply, Rs_Renderer& renderer) {
  using State = Rs_Renderer::State;
  RCP_RefuseOtherJobs(question.caller);
  std::string step;
  const State state = renderer.GetState(step);
  if (state == State::failed) reply.code = kRCP_PellixError;
  if (state == State::aborted) reply.code = kRCP_PellixWasAborted;
  if (state == State::rendering) reply.status = "Rendering: " + step;
  RCP_WriteData(reply.data, RCP_RenderState{.isRunning = state == State::rendering,
                                            .progress = uint16_t(state == State::done ? 1000 : 0)});
}

// ---- All of them ----

static void Handle(const RCP_Question& question, RCP_Reply& reply, Rs_Renderer& renderer) {
  switch (question.type) {
    case RCP_RequestType::acquire:
      return RCP_HandleAcquire(question, reply);
    case RCP_RequestType::release:
      return RCP_HandleRelease(question, reply);
    case RCP_RequestType::queryFile:
      return RCP_HandleQueryFile(question, reply);
    case RCP_RequestType::putBlock:
      return RCP_HandlePutBlock(question, reply);
    case RCP_RequestType::getBlock:
      return RCP_HandleGetBlock(question, reply);
    case RCP_RequestType::commence:
      return CommenceRendering(question, reply, renderer);
    case RCP_RequestType::status:
      return ReportRenderStatus(question, reply, renderer);
    case RCP_RequestType::stop:
      return RCP_HandleStop(question, reply, renderer);
    case RCP_RequestType::extraOutput:
      return RCP_HandleExtraOutput(question, reply);
  }
  throw RCP_BadRequestX();
}

namespace {

// What requests for files tell apart, by their codes.
struct FileFailure {
  std::string_view exception;
  uint16_t ofQuery, ofPut, ofGet;
};

constexpr FileFailure kFileFailures[] = {
    {"FS_FileNotFoundX", kRCP_OtherFailure, kRCP_NotFound, kRCP_NotFound},
    {"FS_EndOfDataX", kRCP_OtherFailure, kRCP_EndOfData, kRCP_EndOfData},
    {"FS_ReadErrorX", kRCP_OtherFailure, kRCP_OtherFailure, kRCP_ReadError},
    {"FS_WriteErrorX", kRCP_OtherFailure, kRCP_WriteError, kRCP_OtherFailure},
    {"FS_InvalidPrivilegeX", kRCP_NoAccess, kRCP_NoAccess, kRCP_NoAccess},
    {"FS_InvalidAccessX", kRCP_NoAccess, kRCP_NoAccess, kRCP_NoAccess},
};

}  // namespace

static uint16_t CodeFor(const Env_ExceptionX& exception, RCP_RequestType type) {
  if (dynamic_cast<const RCP_BadRequestX*>(&exception)) return kRCP_BadRequest;
  uint16_t FileFailure::*code = nullptr;
  switch (type) {
    case RCP_RequestType::queryFile:
      code = &FileFailure::ofQuery;
      break;
    case RCP_RequestType::putBlock:
      code = &FileFailure::ofPut;
      break;
    case RCP_RequestType::getBlock:
    case RCP_RequestType::extraOutput:
      code = &FileFailure::ofGet;
      break;
    default:
      return Rs_ExceptionCode(exception);
  }
  for (const FileFailure& failure : kFileFailures) {
    if (failure.exception == exception.GetClassName()) return failure.*code;
  }
  return kRCP_OtherFailure;
}

RCP_Reply RCP_Dispatch(const RCP_Question& question, Rs_Renderer& renderer) {
  RCP_Reply reply;
  try {
    Handle(question, reply, renderer);
    return reply;
  } catch (const RCP_SlaveIsBusyX& busy) {
    const bool movesBytes =
        question.type == RCP_RequestType::putBlock || question.type == RCP_RequestType::getBlock;
    reply.endsConnection |= movesBytes;
    reply.code = kRCP_SlaveIsBusy;
    reply.data = {};
    if (question.type == RCP_RequestType::commence) return reply;
    RCP_WriteData(reply.data, RCP_Holder{busy.GetAddress(), busy.GetName()});
  } catch (const Env_ExceptionX& exception) {
    reply.code = CodeFor(exception, question.type);
    reply.data = {};
  } catch (const std::exception&) {
    reply.code = kRCP_OtherFailure;
    reply.data = {};
  }
  return reply;
}
