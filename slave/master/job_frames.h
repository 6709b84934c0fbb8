#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "zavuv/folder_walks.h"
#include "zavuv/stream.h"

// How far a job has come: which frames it has, and which of their pictures are there.

struct FrameState {
  uint32_t frame = 0;
  bool isFinished = false;  // there is a picture; when verified, a sound one
};

// A frame for each control file, and the number of those that are finished.
std::vector<FrameState> Jf_ListFrames(std::string_view job, bool verify, uint32_t* finishedCount = nullptr);

// The same for a walk through a folder of pictures without extensions, all of them verified: which of the
// frames below a number are there, and how many.
class CheckFramesAction : public Zavuv::FS_FileAction {
 public:
  CheckFramesAction(std::vector<bool>* finished, uint32_t* finishedCount, uint32_t frameCount);
  void Do(const Zavuv::FS_Path& file) override;

 private:
  std::vector<bool>& finished;
  uint32_t& finishedCount;
};

// Whether a file is whole and can be a picture in the engine's own format, as far as its headers tell. Depth
// pictures are none.
bool Jf_IsValidImageFile(const Zavuv::FS_Path& file);
bool Jf_IsValidImageFrame(Zavuv::Strm_Stream& stream);  // of the next frame, which it goes past

uint32_t Jf_CountFiles(const Zavuv::FS_Path& folder);

// What a verification calls as it goes on, on its own thread. Programs with windows show it there
// (slave/verify_window); by themselves the calls do nothing.
struct Jf_VerifyHooks {
  void (*begin)(std::string_view job) = [](std::string_view) {};
  void (*tick)() = [] {};  // for each file that is counted
  void (*step)() = [] {};  // for each picture that was looked at
  void (*end)() = [] {};
};
void Jf_SetVerifyHooks(const Jf_VerifyHooks& hooks);
