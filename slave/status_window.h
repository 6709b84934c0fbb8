#pragma once

#include <string>
#include <utility>

#include "framework/application/windows/window.h"

class StaticText;

// What the window says of the master at work, and which of it is new there.
class SlaveStatusRecord {
 public:
  void SetMasterText(std::string text) { master = {std::move(text), true}; }
  void SetJobText(std::string text) { job = {std::move(text), true}; }
  void SetStatusText(std::string text) { status = {std::move(text), true}; }
  const char* GetMasterText() const { return master.text.c_str(); }
  const char* GetJobText() const { return job.text.c_str(); }
  const char* GetStatusText() const { return status.text.c_str(); }
  bool IsMasterChanged() const { return master.isChanged; }
  bool IsJobChanged() const { return job.isChanged; }
  bool IsStatusChanged() const { return status.isChanged; }
  void ClearChanged() { master.isChanged = job.isChanged = status.isChanged = false; }

 private:
  struct Text {
    std::string text;
    bool isChanged = false;
  };
  Text master, job, status;
};

// The one window of the slave: its own address, and what it is told to show.
class Sg_Window : public FWWindow {
 public:
  Sg_Window();
  bool CreateInRect(FWDocument* newDocument, const FWRect& rect) override;
  void ShowStatus(SlaveStatusRecord& record);

 private:
  StaticText* AddRow(int32_t top, const std::string& text);

  StaticText *masterRow = nullptr, *jobRow = nullptr, *statusRow = nullptr;
};
