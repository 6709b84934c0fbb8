#pragma once

#include <cstdint>
#include <string>

#include "zavuv/exceptions.h"

// How a request ended, as a number on the wire and as an exception on either side.

ZAVUV_EXCEPTION(RCP_ExceptionX, Zavuv::Env_ExceptionX);
ZAVUV_EXCEPTION(RCP_BadRequestX, RCP_ExceptionX);
ZAVUV_EXCEPTION(RCP_BadResponseX, RCP_ExceptionX);
ZAVUV_EXCEPTION(RCP_BadFileNameX, RCP_ExceptionX);
ZAVUV_EXCEPTION(RCP_PellixNotFoundX, RCP_ExceptionX);
ZAVUV_EXCEPTION(RCP_CantLaunchPellixX, RCP_ExceptionX);
ZAVUV_EXCEPTION(RCP_PellixErrorX, RCP_ExceptionX);
ZAVUV_EXCEPTION(RCP_PellixWasAbortedX, RCP_ExceptionX);

// By another master, or by nobody when the address is 0.
class RCP_SlaveIsBusyX : public RCP_ExceptionX {
 public:
  RCP_SlaveIsBusyX(uint32_t address, std::string jobName) : address(address), jobName(std::move(jobName)) {}
  const char* GetClassName() const override { return "RCP_SlaveIsBusyX"; }
  uint32_t GetAddress() const { return address; }
  const std::string& GetName() const { return jobName; }

 private:
  uint32_t address;
  std::string jobName;
};

enum RCP_ResultCode : uint16_t {
  kRCP_Success = 0,
  kRCP_OtherFailure = 1,
  kRCP_BadRequest = 2,
  kRCP_SlaveIsBusy = 3,
  kRCP_NotFound = 4,
  kRCP_DiskFull = 5,
  kRCP_EndOfData = 6,
  kRCP_ReadError = 7,
  kRCP_WriteError = 8,
  kRCP_NoAccess = 9,
  kRCP_PellixNotFound = 10,
  kRCP_CantLaunchPellix = 11,
  kRCP_PellixError = 12,
  kRCP_PellixWasAborted = 13,
};

// Commencing a render answers each exception with its own code; requests for files know fewer of them.
uint16_t Rs_ExceptionCode(const Zavuv::Env_ExceptionX& exception);

void RCP_ThrowResultCode(uint16_t code, uint32_t holder, const std::string& jobName);  // returns for success
