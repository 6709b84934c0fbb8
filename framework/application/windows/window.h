#pragma once

#include <array>
#include <memory>

#include "framework/application/documents/document.h"
#include "framework/application/events/idle.h"
#include "framework/application/views/view_manager.h"
#include "framework/desktop/message.h"
#include "framework/foundation/objects/dep_reference.h"

// What the desktop has of a window.
struct CWin32WDStuff {
  FWColor background = FWGetInterfaceColor(kFWFace);
  desktop::WindowID window = desktop::kFrame;  // until there is one
};

// Owns a window in place of the window itself, and is asked and deleted for it. Its button in the title is
// the third one.
class FWPartHandler : public Dependable {
 public:
  virtual bool CanClose() { return true; }
  virtual void PartClicked(FWEvent& /*event*/) {}
};

// A window with a frame and a title that the framework draws, inside the one frame of the application. Its
// position is in that frame; its content begins inside of its own.
class FWWindow : public Dependable, public FWEventHandler, public FWIdleProcess {
 public:
  enum Kind : int32_t {
    kOrdinary,
    kModal,
    kKind2,  // as 0, but without a native window, as is 5
    kSmallTitle,
    kPopup,  // without a frame
    kKind5,
    kSmallTitleOnly,  // for the constructor: kind 3 without parts
  };
  enum Part : int32_t { kNoPart = 0, kCloseBox = -1, kZoomBox = -2, kThirdBox = -3 };

  explicit FWWindow(int32_t kind);
  ~FWWindow() override;
  static bool IsLiveWindow(const FWWindow* window);  // whether there still is one at that address

  // A layout fills it with views; 0 is none. Without a document it belongs to the application.
  virtual bool Create(FWDocument* newDocument, int32_t layoutID);
  virtual bool CreateInRect(FWDocument* newDocument, const FWRect& rect);
  virtual bool CreateWithLayout(FWDocument* newDocument, const FWRect& rect, int32_t layoutID);

  bool HandleMessage(Dependable* sender, int32_t message) override;
  FWEventHandler* FirstHandler(FWEvent& event) override;
  FWEventHandler* NextHandler(FWEvent& event) override;
  void DoIdle() override;

  FWViewMngr& ViewMngr() { return viewManager; }
  const FWViewMngr& ViewMngr() const { return viewManager; }

  // ---- Hooks ----

  virtual bool DocumentChanged() { return false; }
  virtual bool ContentClick(FWEvent& /*event*/) { return false; }  // true: the title was clicked to no effect
  virtual bool Activate(bool flag);
  virtual bool Moved() { return false; }
  virtual bool OtherWindowChanged() { return false; }
  virtual bool Resized() { return false; }
  virtual bool CanClose() { return true; }
  virtual bool CanBecomeFocus() { return true; }
  virtual void KeyViewChanged(FWView* /*view*/) {}
  virtual bool FilterKey(FWEvent& /*event*/) { return false; }  // true keeps a key from the views
  virtual void ConstrainSize(FWPoint* /*size*/, bool /*isWidthFixed*/, bool /*isHeightFixed*/) {}
  virtual bool MouseEnterWindow() { return MouseInWindow(); }
  virtual bool MouseInWindow();
  virtual bool MouseLeaveWindow();
  virtual bool ShowHelp() { return false; }
  virtual bool HideHelp() { return false; }

  // ---- The Edit commands, for the view that is typed into ----

  virtual bool DoCut(FWEvent& event) { return viewManager.DoCut(event); }
  virtual bool DoCopy(FWEvent& event) { return viewManager.DoCopy(event); }
  virtual bool DoPaste(FWEvent& event) { return viewManager.DoPaste(event); }
  virtual bool DoClear(FWEvent& event) { return viewManager.DoClear(event); }
  virtual bool DoSelectAll(FWEvent& event) { return viewManager.DoSelectAll(event); }
  virtual bool DoSelectNone(FWEvent& event) { return viewManager.DoSelectNone(event); }
  virtual bool CanCut() { return viewManager.CanCut(); }
  virtual bool CanCopy() { return viewManager.CanCopy(); }
  virtual bool CanPaste() { return viewManager.CanPaste(); }
  virtual bool CanClear() { return viewManager.CanClear(); }
  virtual bool CanSelectAll() { return viewManager.CanSelectAll(); }
  virtual bool CanSelectNone() { return viewManager.CanSelectNone(); }

  // ---- Settings ----

  virtual void SetDocument(FWDocument* newDocument);
  FWDocument* GetDocument() const { return document.Get(); }
  virtual void SetOwnerWindow(FWWindow* window) { ownerWindow.Set(window); }  // gets its events next
  void SetPartHandler(FWPartHandler* handler);
  FWPartHandler* GetPartHandler() const { return partHandler.Get(); }

  virtual void SetActivateOnClick(bool flag) { activateOnClick = flag; }
  virtual void SetHasZoomBox(bool flag);
  virtual void SetHasCloseBox(bool flag);
  virtual void SetGrowable(bool flag, const FWRect* limits = nullptr, uint32_t edges = 0xFF);
  virtual void SetSizeLimits(const FWRect* limits);  // the least size at its left and top, the largest
  virtual void SetSelectOnClick(bool flag) { selectOnClick = flag; }
  virtual void SetFont(const FWTextStyle& style) { font = style; }
  virtual void SetTitleFont(const FWTextStyle& style) { titleFont = style; }
  virtual void SetKind(int32_t newKind) { kind = newKind; }
  virtual void SetFrameOffsetV(int32_t v) { frameOffsetV = v; }  // where the content begins
  virtual void SetFrameOffsetH(int32_t h) { frameOffsetH = h; }
  virtual void SetTitleColors(const FWColor& color, const FWColor& activeColor);
  virtual void SetTitleColor(const FWColor& color);  // darker while it is active
  virtual void SetTitleTextColor(const FWColor& color) { titleTextColor = color; }
  virtual void SetBackColor(const FWColor& color);
  void SetBackColorRGB(uint32_t color);  // 0xAARRGGBB
  virtual void SetTitle(std::string_view text,
                        bool lock = false);  // a locked one changes with a new lock only

  // Kept for those who ask; nothing is drawn with them.
  void SetSpareColor(const FWColor& color) { spareColor = color; }
  void SetSecondTextColor(const FWColor& color) { secondTextColor = color; }
  void SetSpareFlag(bool flag) { spareFlag = flag; }

  const FWColor& GetTitleColor() const { return frameColor; }
  const FWColor& GetActiveTitleColor() const { return activeFrameColor; }
  const FWColor& GetTitleTextColor() const { return titleTextColor; }
  const FWColor& GetBackColor() const { return platformWindow->background; }
  const FWColor& GetSpareColor() const { return spareColor; }
  const FWColor& GetSecondTextColor() const { return secondTextColor; }
  bool GetSpareFlag() const { return spareFlag; }
  const FWTextStyle& GetFont() const { return font; }
  const FWString& GetTitle() const { return title; }
  int32_t GetKind() const { return kind; }
  bool ActivatesOnClick() const { return activateOnClick; }
  bool SelectsOnClick() const { return selectOnClick; }
  bool IsGrowable() const { return growable; }
  bool IsActive() const { return active; }
  void SetActive(bool flag);

  // ---- Place ----

  virtual void MoveTo(int32_t h, int32_t v);
  virtual void SetSize(int32_t width, int32_t height);  // with the frame
  virtual void Show();
  virtual void Hide();
  void Select();  // to the front, shown and with the keyboard
  bool IsVisible() const { return shown; }
  virtual bool Zoom();
  void RecordUserState();  // where zooming goes back to

  void GetPosition(int32_t* h, int32_t* v) const;
  FWRect GetBoundsInFrame() const;
  FWRect GetClientBounds() const;         // with the frame, from (0, 0)
  virtual FWRect GetContentRect() const;  // without it, from (0, 0) too
  FWRect GetStandardState() const;        // where zooming goes to
  int32_t GetFrameOffsetV() const { return frameDrawing ? 0 : frameOffsetV; }
  int32_t GetFrameOffsetH() const { return frameDrawing ? 0 : frameOffsetH; }

  void GetMouse(FWPoint* out) const;  // in the content
  void GlobalToLocal(FWPoint* point) const;
  void LocalToGlobal(FWPoint* point) const;
  FWWindow* GetNextWindowBelow() const;

  // ---- Drawing ----

  virtual bool Draw(FWDrawContext& context);  // the content
  virtual void DrawFrame(FWDrawContext& context);
  virtual void DrawGroupFrame(FWDrawContext& /*context*/, FWView* /*group*/) {}
  void InvalRect(const FWRect* rect);  // all, for null
  void Update();                       // what is invalid, at once

  // ---- Mouse on the frame ----

  virtual void SetPartEnabled(int32_t code, bool flag);
  virtual int32_t FindPart(const FWPoint& point) const;        // in the frame of the application
  virtual bool TrackPart(int32_t code, const FWPoint& point);  // whether it was released inside
  virtual void DragWindow(FWEvent& event);
  virtual bool FrameMouseDown(FWEvent& event);  // whether it resized the window
  virtual void ConstrainMovedRect(FWRect* rect, const FWPoint& point);
  virtual void ConstrainResizedRect(FWRect* rect, const FWPoint& point);
  void AddPart(DiskImage* const images[2], int32_t code, int32_t spacing, bool isRight);
  bool HasPart(int32_t code) const;
  FWRect GetPartRect(int32_t index) const;
  FWRect GetTitleTextRect(int32_t* width) const;

  bool WaitMouseStill(const FWPoint& point, int32_t ticks);
  bool TrackDragThreshold(const FWPoint& start, FWPoint* out, bool stopsWhenStill, int32_t slop);

  // ---- Typing ----

  // A view is told when typing into it pauses for half a second, or goes elsewhere.
  void SetKeyTarget(FWView* target);
  void ClearKeyTarget();
  virtual void NotifyTypingDone(FWView* target);
  void Forget(const FWView* view);  // which is being deleted

  // ---- The desktop's side ----

  desktop::WindowID GetHWND() const { return platformWindow ? platformWindow->window : desktop::kFrame; }
  CWin32WDStuff* GetPlatformWindow() const { return platformWindow.get(); }
  static FWWindow* FWWindowFromHWND(desktop::WindowID window);

  void AddToDocumentList(FWList<FWWindow>& list) { list.AddLast(&documentNode, this); }
  void RemoveFromDocumentList(FWList<FWWindow>& list) { list.Remove(&documentNode); }
  void AddToApplicationList(FWList<FWWindow>& list) { list.AddLast(&applicationNode, this); }
  void RemoveFromApplicationList(FWList<FWWindow>& list) { list.Remove(&applicationNode); }

 private:
  friend class FrameDrawing;  // counts from the outer corner while it lives

  struct TitlePart {
    DiskImage* normal = nullptr;
    DiskImage* pressed = nullptr;
    int32_t spacing = 0;
    bool isEnabled = false, isRight = false;
    int32_t code = 0;
  };

  void AddStandardParts();
  void CreatePlatformWindow(const FWRect& rect);
  void DestroyPlatformWindow();
  TitlePart* FindPartByCode(int32_t code);
  void DrawParts(FWDrawContext& context);
  void DrawTitle(FWDrawContext& context, const FWRect& strip);
  void ConstrainToScreens(FWRect* rect, const FWPoint& point, bool isMove);

  DepReference<FWPartHandler> partHandler{this, false};
  DepReference<FWWindow> ownerWindow{this, false};
  DepReference<FWDocument> document{this, true};
  FWDocument* formerDocument = nullptr;  // when the window was told that it is being deleted
  FWViewMngr viewManager{this};
  FWRect userState;
  FWView* keyTarget = nullptr;
  int64_t keyStamp = 0;  // ticks
  bool frameDrawing = false;
  bool shown = false, active = false;
  bool activateOnClick = true, selectOnClick = true;
  bool hasCloseBox = true, hasZoomBox = false, growable = false;
  bool titleLocked = false;
  uint32_t growEdges = 0xFF;
  int32_t kind;
  int32_t frameOffsetV = 25, frameOffsetH = 3;
  FWRect sizeLimits;
  FWTextStyle font, titleFont;
  FWColor frameColor, activeFrameColor, titleTextColor;
  FWColor spareColor = FWGetInterfaceColor(kFWFace), secondTextColor = kFWBlack;
  bool spareFlag = false;
  FWStr<255> title;
  int32_t partCount = 0;
  std::array<TitlePart, 8> parts;
  std::unique_ptr<CWin32WDStuff> platformWindow;
  ListNode<FWWindow> documentNode, applicationNode;
};

// With its part handler, where it has one. Those who depend on it are told first.
inline void FWDeleteWindow(FWWindow* window) {
  if (FWPartHandler* const handler = window->GetPartHandler()) {
    Dependable::Delete(handler);
  } else {
    Dependable::Delete(window);
  }
}
