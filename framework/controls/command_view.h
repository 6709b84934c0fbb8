#pragma once

#include <array>
#include <deque>
#include <memory>
#include <string>

#include "framework/application/views/view.h"
#include "framework/controls/shared_picture.h"
#include "framework/foundation/objects/weak_reference.h"

class EditText;
class Scroller;

// What was said so far, entry below entry: an icon, a line in bold, and any number of further lines. Up to
// two fields beside the last line, its panes, take a reply. They tell the window of their keys as other
// fields do.
class FWCmdView : public FWView {
 public:
  static constexpr const char* kClassName = "FWCmdView";
  static constexpr int32_t kMostPanes = 2;

  FWCmdView();
  ~FWCmdView() override;
  bool HandleMessage(Dependable* sender, int32_t message) override;
  void Init(FWWindow* window, const FWRect& rect);
  FWStr<255> GetClassName() const override { return FWStr<255>(kClassName); }
  void Read(GlobalSerialStream& stream) override;
  void SetWindow(FWWindow* newWindow) override;
  void SetBounds(const FWRect& rect) override;
  FWRect GetContentRect() const override;
  void Draw(FWDrawContext& context) override;

  // ---- Entries; the last one is always shown then ----

  // Without a text, the second one becomes a further line of the last entry. Both may be null, and 0 is no
  // icon.
  void AddEntry(int32_t iconID, const char* text, const char* secondText = nullptr);
  // Replaces what is given: the icon, the text, and its last line when it has several.
  void UpdateLastEntry(int32_t iconID, const char* text, const char* addedText = nullptr);
  void Clear();  // with the panes
  int32_t TotalLines() const;

  // ---- Panes, 0 and 1 ----

  void SetPaneText(std::string_view text, int32_t pane);  // makes the pane, and lets it take the keys
  EditText* GetPane(int32_t pane) const { return panes[size_t(pane)].Get(); }  // null when there is none
  void RemovePanes();

  // ---- Mouse, keys and the Edit commands, which go to the pane that was typed into last ----

  bool DoMouseDown(FWEvent& event) override;
  bool DoContextClick(FWEvent& event) override { return DoMouseDown(event); }
  bool DoKeyDown(FWEvent& event) override;
  bool DoAutoKey(FWEvent& event) override;
  bool SetKeyFocus(bool hasFocus) override;
  bool DoCut(FWEvent& event) override;
  bool DoCopy(FWEvent& event) override;
  bool DoPaste(FWEvent& event) override;
  bool DoClear(FWEvent& event) override;
  bool DoSelectAll(FWEvent& event) override;
  bool DoSelectNone(FWEvent& event) override;
  bool CanCut() override;
  bool CanCopy() override;
  bool CanPaste() override;
  bool CanClear() override;
  bool CanSelectAll() override;
  bool CanSelectNone() override;

 private:
  class Pane;
  struct Entry {
    void SetIcon(int32_t id);
    int32_t CountLines() const;
    int32_t GetHeight() const;

    FWSharedPicture icon;
    std::string text;
    int32_t top = 0;  // in the transcript
  };

  int32_t GetHeight() const;
  void UpdateRange();
  void ShowEnd();
  void ScrollBy(int32_t way);
  void ShowScrolled();
  void HandScroll(int32_t last);
  void DrawEntry(FWDrawContext& context, const Entry& entry, const FWRect& area) const;
  void PlacePanes();
  void TakeKeyboard();
  EditText* GetActivePane() const { return GetPane(activePane); }

  std::deque<Entry> entries;
  int32_t earlierLines = 0;  // of all entries but the last one
  std::unique_ptr<Scroller> scroller;
  std::array<WeakReference<EditText>, kMostPanes> panes;  // which are its children
  int32_t activePane = 0;
};
