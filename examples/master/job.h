#pragma once

#include <mutex>

#include "examples/master/frame.h"

// Frames that are rendered together, as a job in the store of this program. It lasts as long as this does.
class Job {
 public:
  Job(std::string baseName, bool isOfStrips) : baseName(std::move(baseName)), isOfStrips(isOfStrips) {}
  ~Job();
  Job(const Job&) = delete;

  void AddFrame(uint32_t number, const std::string& controlFile);  // throws what is wrong with it
  void Start();                                                    // with the frames that it has now

  const std::string& GetBaseName() const { return baseName; }
  const std::string& GetName() const { return name; }  // since it has started
  const std::vector<Frame>& GetFrames() const { return frames; }

  // Takes a picture that has come, and the extra outputs beside it, to where the person wants them. From any
  // thread.
  void Deliver(const Frame& frame, const Zavuv::FS_Path& picture);

  std::string JoinStrips();  // an empty text, or what is wrong with them

 private:
  void Begin(const Zavuv::FS_Path& firstOutput);

  const std::string baseName;
  const bool isOfStrips;
  std::string name;
  Zavuv::FS_Path folder;  // of the first output
  std::vector<Frame> frames;

  std::mutex mutex;
  std::vector<Zavuv::FS_Path> extraOutputs;  // that were delivered
};
