#pragma once

#include <dlfcn.h>

#include <string>

#include "engine/plugins/protocol/host_interface.h"

// The functions of the host's program, under their own names. Each is looked up when it is called first.
// Hosts without windows have none of them: then a call does nothing and answers 0 or null.
namespace plugins {

template <class Function>
class HostFunction;

template <class Result, class... Arguments>
class HostFunction<Result(Arguments...)> {
 public:
  constexpr explicit HostFunction(const char* name) : name(name) {}
  Result operator()(Arguments... arguments) { return IsThere() ? function(arguments...) : Result(); }
  bool IsThere() {
    if (!function) function = reinterpret_cast<Result (*)(Arguments...)>(dlsym(RTLD_DEFAULT, name));
    return function;
  }

 private:
  const char* name;
  Result (*function)(Arguments...) = nullptr;
};

#define HOST_FUNCTION(name) inline constinit HostFunction<decltype(::name)> name(#name)

// Controls
HOST_FUNCTION(Zq_CountControls);
HOST_FUNCTION(Zq_FindControlByIndex);
HOST_FUNCTION(Zq_FindControlByID);
HOST_FUNCTION(Zq_GetControlDialog);
HOST_FUNCTION(Zq_GetControlType);
HOST_FUNCTION(Zq_GetControlID);
HOST_FUNCTION(Zq_GetControlBounds);
HOST_FUNCTION(Zq_SetControlBounds);
HOST_FUNCTION(Zq_SetControlVisible);
HOST_FUNCTION(Zq_GetControlEnable);
HOST_FUNCTION(Zq_SetControlEnable);
HOST_FUNCTION(Zq_InvalControl);
HOST_FUNCTION(Zq_SetControlDrawImmediate);
HOST_FUNCTION(Zq_GetControlDrawImmediate);
HOST_FUNCTION(Zq_GetControlExtraData);
HOST_FUNCTION(Zq_SetControlExtraData);
HOST_FUNCTION(Zq_SetControlHitFunction);
HOST_FUNCTION(Zq_SetControlTitle);
HOST_FUNCTION(Zq_GetControlTitleSize);
HOST_FUNCTION(Zq_GetControlTitle);
HOST_FUNCTION(Zq_GetControlValue);
HOST_FUNCTION(Zq_SetControlValue);
HOST_FUNCTION(Zq_GetControlMax);
HOST_FUNCTION(Zq_GetKeyControl);
HOST_FUNCTION(Zq_TrackMouseDown);
HOST_FUNCTION(Zq_SetEditTextString);
HOST_FUNCTION(Zq_GetEditTextStringSize);
HOST_FUNCTION(Zq_GetEditTextString);
HOST_FUNCTION(Zq_SetEditTextFilter);
HOST_FUNCTION(Zq_SetColorButtonColor);
HOST_FUNCTION(Zq_GetColorButtonColor);
HOST_FUNCTION(Zq_GetCurrentTabPanel);
HOST_FUNCTION(Zq_SetCurrentTabPanel);
HOST_FUNCTION(Zq_SetUserControlDraw);
HOST_FUNCTION(Zq_SetUserControlClick);
HOST_FUNCTION(Zq_SetUserControlMouseMoved);

// Lists
HOST_FUNCTION(Zq_CountListItems);
HOST_FUNCTION(Zq_InsertListItem);
HOST_FUNCTION(Zq_RemoveListItem);
HOST_FUNCTION(Zq_SetListString);
HOST_FUNCTION(Zq_GetListSelectedItem);
HOST_FUNCTION(Zq_SelectListItem);
HOST_FUNCTION(Zq_SetListFlags);

// Dialogs
HOST_FUNCTION(Zq_MakeDialog);
HOST_FUNCTION(Zq_DestroyDialog);
HOST_FUNCTION(Zq_ExecuteDialog);
HOST_FUNCTION(Zq_StopDialog);
HOST_FUNCTION(Zq_SetDialogTitle);
HOST_FUNCTION(Zq_MoveDialog);
HOST_FUNCTION(Zq_SetDialogSize);
HOST_FUNCTION(Zq_GetDialogSize);
HOST_FUNCTION(Zq_GetDialogFrameOffset);
HOST_FUNCTION(Zq_GetDialogExtraData);
HOST_FUNCTION(Zq_SetDialogExtraData);
HOST_FUNCTION(Zq_SetDialogKeyFilterFunction);
HOST_FUNCTION(Zq_GetMonitorBounds);

// Timers
HOST_FUNCTION(Zq_MakeTimer);
HOST_FUNCTION(Zq_DestroyTimer);
HOST_FUNCTION(Zq_SetTimerFunction);
HOST_FUNCTION(Zq_SetTimerExtraData);
HOST_FUNCTION(Zq_GetTimerExtraData);
HOST_FUNCTION(Zq_StartPeriodicTimer);

// Drawing
HOST_FUNCTION(Zq_MakeContextForDialog);
HOST_FUNCTION(Zq_MakeContextForImageBuffer);
HOST_FUNCTION(Zq_DestroyContext);
HOST_FUNCTION(Zq_SetForeColor);
HOST_FUNCTION(Zq_FrameRect);
HOST_FUNCTION(Zq_EraseRect);
HOST_FUNCTION(Zq_DrawImage);
HOST_FUNCTION(Zq_GetTextSize);
HOST_FUNCTION(Zq_MeasureText);
HOST_FUNCTION(Zq_DrawTextInRect);
HOST_FUNCTION(Zq_MakeImageBuffer);
HOST_FUNCTION(Zq_DestroyImageBuffer);
HOST_FUNCTION(Zq_GetBufferBounds);
HOST_FUNCTION(Zq_MakeDiskImage);
HOST_FUNCTION(Zq_DestroyDiskImage);
HOST_FUNCTION(Zq_GetDiskImageBuffer);

// Files and resources
HOST_FUNCTION(Zq_GetHomeDirectory);
HOST_FUNCTION(Zq_DestroyDirectoryRef);
HOST_FUNCTION(Zq_AppendDirectoryName);
HOST_FUNCTION(Zq_GetDirectoryPathNameSize);
HOST_FUNCTION(Zq_GetDirectoryPathName);
HOST_FUNCTION(Zq_MakeFileRef);
HOST_FUNCTION(Zq_DestroyFileRef);
HOST_FUNCTION(Zq_OpenFileStream);
HOST_FUNCTION(Zq_CloseStream);
HOST_FUNCTION(Zq_GetStreamSize);
HOST_FUNCTION(Zq_ReadStream);
HOST_FUNCTION(Zq_OpenResourceFile);
HOST_FUNCTION(Zq_CloseResourceFile);
HOST_FUNCTION(Zq_GetResource);

#undef HOST_FUNCTION

// Text that the host hands out in two calls: its size, then its bytes.
template <class Size, class Copy, class Handle>
std::string TakeText(Size& size, Copy& copy, Handle* handle) {
  int32_t length = size(handle);
  std::string text(size_t(length > 0 ? length : 0), '\0');
  if (!text.empty()) copy(handle, text.data(), &length);
  return text.c_str();
}

}  // namespace plugins
