#pragma once

#include <map>

#include "engine/plugins/protocol/host_interface.h"
#include "framework/application/documents/dialogs.h"
#include "pellix/host/files/resource_file.h"

// A dialog of a plug-in. What happens in it is told to the functions that the plug-in has set.
class Zq_ModalDialog : public FWModalDialog {
 public:
  // Its layout, and the pictures in that, are looked for in the plug-in's file first. Throws without a
  // layout.
  Zq_ModalDialog(const Zq_ResourceFile& resources, int32_t layoutID);

  static Zq_ModalDialog* Of(const FWView& control);           // null for one that is in another window
  int64_t GetResourceStamp() const { return resourceStamp; }  // for FWFirstResourceFile

  // To be held while functions of the plug-in run. A dialog that they destroy lives on until nobody is at
  // work in it.
  class Use {
   public:
    explicit Use(Zq_ModalDialog* dialog);  // null for a control that is elsewhere
    ~Use();
    Use(const Use&) = delete;

   private:
    Zq_ModalDialog* const dialog;
  };

  void ShowModeless();
  void Stop(bool newResult);  // as if OK or Cancel was pressed
  void Destroy();  // at once; or after it has ended, when it runs or one of its functions does this

  ZqDialogFunction hitFunction = nullptr;
  ZqValidateFunction validateFunction = nullptr;
  ZqKeyFilterFunction keyFilterFunction = nullptr;
  intptr_t extraData = 0;

  // What a plug-in has set for a control.
  struct ControlSettings {
    ZqControlFunction hit = nullptr;
    ZqListItemFunction doubleClick = nullptr;  // this and the next one for lists
    ZqControlFunction reorder = nullptr;
    intptr_t extraData = 0;
  };
  ControlSettings& SettingsOf(const FWView& control) { return controls[&control]; }

  // ---- Framework ----

  bool DoModal() override;
  bool ValidateOK(FWView* button) override;
  bool MayEndByItself() const override;
  bool FilterKey(FWEvent& event) override;
  void NotifyTypingDone(FWView* /*target*/) override {}
  bool DoMouseDown(FWEvent& event) override;
  bool ControlChanged(FWView* view, int32_t phase) override;
  bool ControlHit(FWView* view) override;
  FWEventHandler* NextHandler(FWEvent& /*event*/) override { return nullptr; }

 private:
  class Deletion;
  bool TellHit(FWView& view);  // whether there was somebody to tell

  const int64_t resourceStamp;
  std::map<const FWView*, ControlSettings> controls;
  int32_t uses = 0;
  bool isDestroyed = false;
};
