#pragma once

#include <cstdint>

// What Pellix offers to plug-ins: files, resources, drawing, dialogs. Its program exports these functions,
// and a plug-in looks each one up by its name. A host without windows, or with an older Pellix, may lack some
// of them:
//
//   const auto makeDialog = reinterpret_cast<decltype(&Zq_MakeDialog)>(dlsym(RTLD_DEFAULT, "Zq_MakeDialog"));
//   ZqDialog* const dialog = makeDialog ? makeDialog(resources, 128) : nullptr;
//
// All calls belong on the thread that has called the plug-in.
//
//   Results   Where nothing else is said, 0 is success, -1 a null or unusable argument, and -2 a failure
//             with files. What makes or opens something answers null when that fails. No call throws, and
//             null in any place does no harm: the call does nothing and answers 0, null or its failure.
//   Texts     are UTF-8 and end with a 0; lengths and places in them count bytes. One that is handed out
//             takes two calls: the first answers its size with the 0; the second takes a buffer and its size,
//             writes as much as fits, and sets the size to what was written.
//   Handles   are to be given back as they are. What a function with "Make", "Open" or "Ask" in its name has
//             answered, the plug-in also destroys or closes, in FINI or ZqShaderFinish() at the latest.
//             Behind these it is unloaded: a timer or an open dialog that called it would crash the program.

#define ZQ_HOST_FUNCTION extern "C" [[gnu::visibility("default")]]

struct ZqDirectory;
struct ZqFile;
struct ZqStream;
struct ZqResourceFile;
struct ZqContext;  // something to draw in
struct ZqDialog;
struct ZqControl;  // lives as long as its dialog
struct ZqImage;    // 32 bits a pixel: the bytes blue, green, red, alpha
struct ZqDiskImage;
struct ZqTimer;
struct ZqCursor;

struct ZqRect {
  int32_t left, top, right, bottom;  // of which dialogs and drawing keep the low 16 bits
};
struct ZqRGB {
  uint8_t red, green, blue;
};

enum ZqModifiers : int32_t {
  kZqShift = 1,
  kZqControl = 2 | 16,  // F1, or the right button
  kZqCommand = 4,       // the Ctrl key
  kZqOption = 8,        // the Alt key
};

ZQ_HOST_FUNCTION int32_t Zq_GetAPIVersion();  // 1

// ---- Folders ----

// A list of names. An absolute path begins with an empty one; the text of a folder ends with a slash.
ZQ_HOST_FUNCTION ZqDirectory* Zq_MakeDirectoryRef();
ZQ_HOST_FUNCTION void Zq_DestroyDirectoryRef(ZqDirectory* directory);
ZQ_HOST_FUNCTION int32_t Zq_AppendDirectoryName(ZqDirectory* directory, const char* name);
ZQ_HOST_FUNCTION void Zq_RemoveLastDirectoryName(ZqDirectory* directory);
ZQ_HOST_FUNCTION int32_t Zq_GetNumDirectoryNames(ZqDirectory* directory);
ZQ_HOST_FUNCTION int32_t Zq_GetDirectoryNameSize(ZqDirectory* directory, int32_t index);
ZQ_HOST_FUNCTION void Zq_GetDirectoryName(ZqDirectory* directory, int32_t index, char* buffer, int32_t* size);
ZQ_HOST_FUNCTION int32_t Zq_GetDirectoryPathNameSize(ZqDirectory* directory);
ZQ_HOST_FUNCTION void Zq_GetDirectoryPathName(ZqDirectory* directory, char* buffer, int32_t* size);
ZQ_HOST_FUNCTION int32_t Zq_CreateDirectory(ZqDirectory* directory);  // with all folders that lead there

// To be destroyed by the plug-in, too.
ZQ_HOST_FUNCTION ZqDirectory* Zq_GetHomeDirectory();  // where plug-ins lie
ZQ_HOST_FUNCTION ZqDirectory* Zq_GetPreferencesDirectory();
ZQ_HOST_FUNCTION ZqDirectory* Zq_GetTemporaryDirectory();

// ---- Files ----

// A folder, a name, a type of four characters (0 for none) and an extension without its dot. The path has the
// extension only where the name does not end with it, or with another one of its type.
ZQ_HOST_FUNCTION ZqFile* Zq_MakeEmptyFileRef();
ZQ_HOST_FUNCTION ZqFile* Zq_MakeFileRef(ZqDirectory* directory, const char* name, uint32_t type,
                                        const char* extension);
ZQ_HOST_FUNCTION void Zq_DestroyFileRef(ZqFile* file);
ZQ_HOST_FUNCTION ZqDirectory* Zq_GetFileDirectory(ZqFile* file);  // the file's own: never to be destroyed
ZQ_HOST_FUNCTION int32_t Zq_SetFileDirectory(ZqFile* file, ZqDirectory* directory);
ZQ_HOST_FUNCTION int32_t Zq_SetFileRefType(ZqFile* file, uint32_t type);
ZQ_HOST_FUNCTION uint32_t Zq_GetFileRefType(ZqFile* file);
ZQ_HOST_FUNCTION int32_t Zq_SetFileRefExtension(ZqFile* file, const char* extension);
ZQ_HOST_FUNCTION int32_t Zq_GetFileRefExtensionSize(ZqFile* file);
ZQ_HOST_FUNCTION void Zq_GetFileRefExtension(ZqFile* file, char* buffer, int32_t* size);
ZQ_HOST_FUNCTION int32_t Zq_SetFileName(ZqFile* file, const char* name);
ZQ_HOST_FUNCTION int32_t Zq_GetFileNameSize(ZqFile* file);
ZQ_HOST_FUNCTION void Zq_GetFileName(ZqFile* file, char* buffer, int32_t* size);
ZQ_HOST_FUNCTION int32_t Zq_GetFilePathNameSize(ZqFile* file);
ZQ_HOST_FUNCTION void Zq_GetFilePathName(ZqFile* file, char* buffer, int32_t* size);
ZQ_HOST_FUNCTION int32_t Zq_DeleteFile(ZqFile* file);

// Ask the person. Null when he cancels, and where there is none.
ZQ_HOST_FUNCTION ZqFile* Zq_AskUserForNewFile(const char* prompt);
ZQ_HOST_FUNCTION ZqFile* Zq_AskUserForExistingFile(const char* prompt);

// ---- Streams ----

enum ZqStreamMode : int32_t {
  kZqRead,
  kZqWrite,      // creates the file, or empties it
  kZqReadWrite,  // creates the file, or keeps what it holds
};
ZQ_HOST_FUNCTION ZqStream* Zq_OpenFileStream(ZqFile* file, int32_t mode);
ZQ_HOST_FUNCTION void Zq_CloseStream(ZqStream* stream);
ZQ_HOST_FUNCTION int32_t Zq_SetStreamPosition(ZqStream* stream, int32_t position);
ZQ_HOST_FUNCTION int32_t Zq_GetStreamPosition(ZqStream* stream);  // -1 on failure, as the next one
ZQ_HOST_FUNCTION int32_t Zq_GetStreamSize(ZqStream* stream);

// All of the bytes or none: on failure the count becomes 0.
ZQ_HOST_FUNCTION int32_t Zq_ReadStream(ZqStream* stream, void* buffer, int32_t* count);
ZQ_HOST_FUNCTION int32_t Zq_WriteStream(ZqStream* stream, const void* data, int32_t* count);

// Numbers, the most significant byte first.
ZQ_HOST_FUNCTION int32_t Zq_WriteUInt8(ZqStream* stream, uint32_t value);
ZQ_HOST_FUNCTION int32_t Zq_WriteSInt16(ZqStream* stream, int32_t value);
ZQ_HOST_FUNCTION int32_t Zq_WriteUInt16(ZqStream* stream, uint32_t value);
ZQ_HOST_FUNCTION int32_t Zq_WriteSInt32(ZqStream* stream, int32_t value);
ZQ_HOST_FUNCTION int32_t Zq_WriteUInt32(ZqStream* stream, uint32_t value);
ZQ_HOST_FUNCTION int32_t Zq_WriteFloat32(ZqStream* stream, float value);
ZQ_HOST_FUNCTION int32_t Zq_WriteFloat64(ZqStream* stream, double value);
ZQ_HOST_FUNCTION int32_t Zq_ReadUInt8(ZqStream* stream, uint8_t* out);
ZQ_HOST_FUNCTION int32_t Zq_ReadSInt16(ZqStream* stream, int16_t* out);
ZQ_HOST_FUNCTION int32_t Zq_ReadUInt16(ZqStream* stream, uint16_t* out);
ZQ_HOST_FUNCTION int32_t Zq_ReadSInt32(ZqStream* stream, int32_t* out);
ZQ_HOST_FUNCTION int32_t Zq_ReadUInt32(ZqStream* stream, uint32_t* out);
ZQ_HOST_FUNCTION int32_t Zq_ReadFloat32(ZqStream* stream, float* out);
ZQ_HOST_FUNCTION int32_t Zq_ReadFloat64(ZqStream* stream, double* out);

// ---- Resource files ----

// Up to ten are open in all. A resource is a block of bytes that a type of four characters and an id name; it
// is there until it is released or its file is closed. Fetched twice, it is the same block.
ZQ_HOST_FUNCTION ZqResourceFile* Zq_OpenResourceFile(ZqFile* file);
ZQ_HOST_FUNCTION void Zq_CloseResourceFile(ZqResourceFile* resources);
ZQ_HOST_FUNCTION void* Zq_GetResource(ZqResourceFile* resources, uint32_t type, int32_t id, int32_t* size);
ZQ_HOST_FUNCTION void Zq_ReleaseResource(void* resource);

// ---- Rectangles ----

// They hold what lies from their left and top edge up to, but not at, the other two.
ZQ_HOST_FUNCTION int32_t Zq_GetRectWidth(const ZqRect* rect);
ZQ_HOST_FUNCTION int32_t Zq_GetRectHeight(const ZqRect* rect);
ZQ_HOST_FUNCTION void Zq_SetRect(ZqRect* rect, int32_t left, int32_t top, int32_t right, int32_t bottom);
ZQ_HOST_FUNCTION int32_t Zq_IsRectEmpty(const ZqRect* rect);  // 1 for null
ZQ_HOST_FUNCTION int32_t Zq_IsPtInRect(const ZqRect* rect, int32_t x, int32_t y);
ZQ_HOST_FUNCTION void Zq_UnionRects(const ZqRect* a, const ZqRect* b, ZqRect* out);  // of empty ones too
ZQ_HOST_FUNCTION int32_t Zq_IntersectRects(const ZqRect* a, const ZqRect* b,
                                           ZqRect* out);  // whether they meet
ZQ_HOST_FUNCTION void Zq_InsetRect(ZqRect* rect, int32_t dx, int32_t dy);
ZQ_HOST_FUNCTION void Zq_OffsetRect(ZqRect* rect, int32_t dx, int32_t dy);
ZQ_HOST_FUNCTION int32_t Zq_AreRectsEqual(const ZqRect* a, const ZqRect* b);

// ---- Images ----

ZQ_HOST_FUNCTION ZqImage* Zq_MakeImageBuffer(const ZqRect* bounds);  // null for edges beyond 16 bits
ZQ_HOST_FUNCTION void Zq_DestroyImageBuffer(ZqImage* image);
ZQ_HOST_FUNCTION int32_t Zq_GetBufferRowBytes(ZqImage* image);
ZQ_HOST_FUNCTION void* Zq_GetBufferBaseAddress(ZqImage* image);  // of the top row
ZQ_HOST_FUNCTION void Zq_GetBufferBounds(ZqImage* image, ZqRect* out);

// A picture among the resources, of the kind 'PICT', 'argb', 'cicn', 'ppat' or that of an icon.
ZQ_HOST_FUNCTION ZqDiskImage* Zq_MakeDiskImage(ZqResourceFile* resources, uint32_t kind, int32_t id);
ZQ_HOST_FUNCTION void Zq_DestroyDiskImage(ZqDiskImage* picture);
ZQ_HOST_FUNCTION ZqImage* Zq_GetDiskImageBuffer(
    ZqDiskImage* picture);  // the picture's own: never to be destroyed

// ---- Drawing ----

// A pen at a point covers the pixel to the right of it and below. In a dialog points count from its content.
ZQ_HOST_FUNCTION ZqContext* Zq_MakeContextForImageBuffer(ZqImage* image);
ZQ_HOST_FUNCTION ZqContext* Zq_MakeContextForDialog(ZqDialog* dialog);
ZQ_HOST_FUNCTION void Zq_DestroyContext(ZqContext* context);

ZQ_HOST_FUNCTION void Zq_SetClip(ZqContext* context, const ZqRect* rect);
ZQ_HOST_FUNCTION void Zq_GetClip(ZqContext* context, ZqRect* out);
enum ZqPenMode : int32_t { kZqCopy, kZqInvert };
ZQ_HOST_FUNCTION void Zq_SetPenMode(ZqContext* context, int32_t mode);
ZQ_HOST_FUNCTION int32_t Zq_GetPenMode(ZqContext* context);
ZQ_HOST_FUNCTION void Zq_SetForeColor(ZqContext* context, const ZqRGB* color);
ZQ_HOST_FUNCTION void Zq_GetForeColor(ZqContext* context, ZqRGB* out);
ZQ_HOST_FUNCTION void Zq_SetBackColor(ZqContext* context, const ZqRGB* color);
ZQ_HOST_FUNCTION void Zq_GetBackColor(ZqContext* context, ZqRGB* out);

ZQ_HOST_FUNCTION void Zq_MoveTo(ZqContext* context, int32_t x, int32_t y);
ZQ_HOST_FUNCTION void Zq_LineTo(ZqContext* context, int32_t x, int32_t y);
ZQ_HOST_FUNCTION void Zq_GetPenLocation(ZqContext* context, int32_t* x, int32_t* y);
ZQ_HOST_FUNCTION void Zq_FrameRect(ZqContext* context, const ZqRect* rect);
ZQ_HOST_FUNCTION void Zq_PaintRect(ZqContext* context, const ZqRect* rect);
ZQ_HOST_FUNCTION void Zq_EraseRect(ZqContext* context, const ZqRect* rect);  // in the background colour
ZQ_HOST_FUNCTION void Zq_FrameOval(ZqContext* context, const ZqRect* rect);
ZQ_HOST_FUNCTION void Zq_PaintOval(ZqContext* context, const ZqRect* rect);
ZQ_HOST_FUNCTION void Zq_HiliteRect(ZqContext* context, const ZqRect* rect, const ZqRGB* first,
                                    const ZqRGB* second);  // swaps the two colours

// Both scale where the sizes differ. Places in an image lie in its bounds. Before a dialog that is shown is
// captured, it draws what it has not drawn yet.
ZQ_HOST_FUNCTION void Zq_DrawImage(ZqContext* context, ZqImage* image, const ZqRect* from, const ZqRect* to);
ZQ_HOST_FUNCTION void Zq_CaptureImage(ZqContext* context, ZqImage* image, const ZqRect* from,
                                      const ZqRect* to);

enum ZqTextStyle : int32_t { kZqBold = 1, kZqItalic = 2, kZqUnderline = 4, kZqOutline = 8, kZqShadow = 16 };
ZQ_HOST_FUNCTION void Zq_SetTextSize(ZqContext* context, int32_t size);  // in points
ZQ_HOST_FUNCTION int32_t Zq_GetTextSize(ZqContext* context);
ZQ_HOST_FUNCTION void Zq_SetTextStyle(ZqContext* context, int32_t style);
ZQ_HOST_FUNCTION int32_t Zq_GetTextStyle(ZqContext* context);
ZQ_HOST_FUNCTION int32_t Zq_MeasureText(ZqContext* context, const char* text, int32_t length);
ZQ_HOST_FUNCTION void Zq_GetFontMetrics(ZqContext* context, int32_t* ascent, int32_t* descent,
                                        int32_t* leading);
ZQ_HOST_FUNCTION void Zq_DrawText(ZqContext* context, const char* text, int32_t length);
ZQ_HOST_FUNCTION void Zq_DrawTextToFit(ZqContext* context, const char* text, int32_t length, int32_t width,
                                       int32_t unused);  // a longer one is cut, and ends in "..."
ZQ_HOST_FUNCTION void Zq_DrawTextInRect(ZqContext* context, const char* text, int32_t length,
                                        const ZqRect* rect);

// ---- Cursors, colours, screens ----

ZQ_HOST_FUNCTION ZqCursor* Zq_MakeCursor(int32_t id);  // from a 'crsr' resource of any open file
ZQ_HOST_FUNCTION void Zq_DestroyCursor(ZqCursor* cursor);
ZQ_HOST_FUNCTION void Zq_SetCursor(ZqCursor* cursor);  // the arrow, for null

// Ask the person: 1 for OK. The title may be null.
ZQ_HOST_FUNCTION int32_t Zq_PickColor(const char* title, const ZqRGB* color, ZqRGB* out);
ZQ_HOST_FUNCTION int32_t Zq_PickColorWithAlpha(const char* title, const ZqRGB* color, int32_t alpha,
                                               ZqRGB* out, uint8_t* alphaOut);

ZQ_HOST_FUNCTION void Zq_GetMonitorBounds(ZqRect* out);

// ---- Timers ----

using ZqTimerFunction = void (*)(ZqTimer* timer);
ZQ_HOST_FUNCTION ZqTimer* Zq_MakeTimer();
ZQ_HOST_FUNCTION void Zq_DestroyTimer(ZqTimer* timer);
ZQ_HOST_FUNCTION void Zq_SetTimerFunction(ZqTimer* timer, ZqTimerFunction function);
ZQ_HOST_FUNCTION void Zq_SetTimerExtraData(ZqTimer* timer, intptr_t data);
ZQ_HOST_FUNCTION intptr_t Zq_GetTimerExtraData(ZqTimer* timer);
ZQ_HOST_FUNCTION int32_t Zq_StartPeriodicTimer(ZqTimer* timer, int32_t milliseconds);
ZQ_HOST_FUNCTION int32_t Zq_StartOneShotTimer(ZqTimer* timer, int32_t milliseconds);
ZQ_HOST_FUNCTION int32_t Zq_StopTimer(ZqTimer* timer);

// ---- Dialogs ----

// A dialog is a 'WINT' layout among the resources. The context that functions of the plug-in get draws in the
// dialog, and is gone when they return.
using ZqDialogFunction = void (*)(ZqDialog* dialog);
using ZqValidateFunction = int32_t (*)(ZqDialog* dialog);  // 0 keeps the dialog open
using ZqKeyFilterFunction = int32_t (*)(ZqDialog* dialog, int32_t character,
                                        int32_t modifiers);  // not 0: the key has been dealt with

ZQ_HOST_FUNCTION ZqDialog* Zq_MakeDialog(ZqResourceFile* resources, int32_t id);
ZQ_HOST_FUNCTION void Zq_DestroyDialog(ZqDialog* dialog);

// Shows the dialog until OK, Cancel or Zq_StopDialog() end it: 1 for OK, else 0. Where there is no person, it
// takes OK by itself, once no one-shot timer of a plug-in is left that could end it. One that starts itself
// again and again is not waited for.
ZQ_HOST_FUNCTION int32_t Zq_ExecuteDialog(ZqDialog* dialog);
ZQ_HOST_FUNCTION void Zq_StopDialog(ZqDialog* dialog, int32_t ok);
ZQ_HOST_FUNCTION void Zq_ShowDialogModeless(ZqDialog* dialog);
ZQ_HOST_FUNCTION void Zq_HideDialogModeless(ZqDialog* dialog);

ZQ_HOST_FUNCTION void Zq_SetDialogTitle(ZqDialog* dialog, const char* title);
ZQ_HOST_FUNCTION void Zq_MoveDialog(ZqDialog* dialog, int32_t x, int32_t y);
ZQ_HOST_FUNCTION void Zq_GetDialogPosition(ZqDialog* dialog, int32_t* x, int32_t* y);
ZQ_HOST_FUNCTION void Zq_SetDialogSize(ZqDialog* dialog, int32_t width, int32_t height);  // with its frame
ZQ_HOST_FUNCTION void Zq_GetDialogSize(ZqDialog* dialog, int32_t* width, int32_t* height);
ZQ_HOST_FUNCTION void Zq_GetDialogFrameOffset(ZqDialog* dialog, int32_t* x,
                                              int32_t* y);  // where the content begins
ZQ_HOST_FUNCTION intptr_t Zq_GetDialogExtraData(ZqDialog* dialog);
ZQ_HOST_FUNCTION void Zq_SetDialogExtraData(ZqDialog* dialog, intptr_t data);
ZQ_HOST_FUNCTION void Zq_SetDialogHitFunction(ZqDialog* dialog,
                                              ZqDialogFunction function);  // clicked beside controls
ZQ_HOST_FUNCTION void Zq_SetDialogKeyFilterFunction(ZqDialog* dialog, ZqKeyFilterFunction function);
ZQ_HOST_FUNCTION void Zq_SetDialogValidateFunction(ZqDialog* dialog,
                                                   ZqValidateFunction function);  // before OK

// The menu is an 'FMNU' resource. Items count from 1. Answers the command of the one that was chosen, or 0.
// Without a place the menu opens at the mouse.
ZQ_HOST_FUNCTION int32_t Zq_PopupMenuTrack(ZqDialog* dialog, int32_t menu, int32_t itemAtPoint,
                                           int32_t checkedItem, const int16_t* x, const int16_t* y);

// ---- Controls ----

enum ZqControlType : int32_t {
  kZqOtherControl,  // such as one that the plug-in draws
  kZqPushButton,
  kZqCheckBox,
  kZqRadioButtons,
  kZqDivider,
  kZqGroup,
  kZqTabs,
  kZqColorSlider,
  kZqScroller,
  kZqStaticText,
  kZqEditText,
  kZqColorButton,
  kZqList,
  kZqPopup,
  kZqPicture,
  kZqUserView,
  kZqOpenGLView,
};

using ZqControlFunction = void (*)(ZqControl* control, ZqContext* context);

// Counted from the outermost one, each before those inside it.
ZQ_HOST_FUNCTION int32_t Zq_CountControls(ZqDialog* dialog);
ZQ_HOST_FUNCTION ZqControl* Zq_FindControlByIndex(ZqDialog* dialog, int32_t index);
ZQ_HOST_FUNCTION ZqControl* Zq_FindControlByID(ZqDialog* dialog, int32_t id);
ZQ_HOST_FUNCTION ZqDialog* Zq_GetControlDialog(ZqControl* control);

ZQ_HOST_FUNCTION int32_t Zq_GetControlType(ZqControl* control);
ZQ_HOST_FUNCTION int32_t Zq_GetControlID(ZqControl* control);
ZQ_HOST_FUNCTION void Zq_SetControlID(ZqControl* control, int32_t id);
ZQ_HOST_FUNCTION void Zq_GetControlBounds(ZqControl* control, ZqRect* out);
ZQ_HOST_FUNCTION void Zq_SetControlBounds(ZqControl* control, const ZqRect* rect);
ZQ_HOST_FUNCTION void Zq_SetControlVisible(ZqControl* control, int32_t isVisible);
ZQ_HOST_FUNCTION int32_t Zq_GetControlVisible(ZqControl* control);  // with all that it lies in
ZQ_HOST_FUNCTION int32_t Zq_GetControlEnable(ZqControl* control);
ZQ_HOST_FUNCTION void Zq_SetControlEnable(ZqControl* control, int32_t isEnabled);
ZQ_HOST_FUNCTION void Zq_InvalControl(ZqControl* control);  // draws it again
ZQ_HOST_FUNCTION void Zq_SetControlDrawImmediate(ZqControl* control,
                                                 int32_t isImmediate);  // in place of soon
ZQ_HOST_FUNCTION int32_t Zq_GetControlDrawImmediate(ZqControl* control);
ZQ_HOST_FUNCTION intptr_t Zq_GetControlExtraData(ZqControl* control);
ZQ_HOST_FUNCTION void Zq_SetControlExtraData(ZqControl* control, intptr_t data);
ZQ_HOST_FUNCTION void Zq_SetControlHitFunction(ZqControl* control, ZqControlFunction function);

// The label of a button, check box, group, text, field or pop-up.
ZQ_HOST_FUNCTION void Zq_SetControlTitle(ZqControl* control, const char* title);
ZQ_HOST_FUNCTION int32_t Zq_GetControlTitleSize(ZqControl* control);
ZQ_HOST_FUNCTION void Zq_GetControlTitle(ZqControl* control, char* buffer, int32_t* size);

// Whether a check box or toggle is on; which radio button or item is selected, -1 for none; where a slider or
// scroller stands.
ZQ_HOST_FUNCTION int32_t Zq_GetControlValue(ZqControl* control);
ZQ_HOST_FUNCTION void Zq_SetControlValue(ZqControl* control, int32_t value);
ZQ_HOST_FUNCTION int32_t Zq_GetControlMax(ZqControl* control);
ZQ_HOST_FUNCTION void Zq_SetControlMax(ZqControl* control, int32_t max);

// The picture of a push button or picture box.
ZQ_HOST_FUNCTION int32_t Zq_GetControlImageID(ZqControl* control);
ZQ_HOST_FUNCTION void Zq_SetControlImageID(ZqControl* control, int32_t id);
enum ZqPictureAlignment : int32_t { kZqAtLeft, kZqAtTop, kZqAtRight, kZqAtBottom, kZqCentered };
enum ZqTitlePlacement : int32_t {
  kZqTitleRight,
  kZqTitleBelow,
  kZqTitleLeft,
  kZqTitleAbove
};  // of the picture
ZQ_HOST_FUNCTION void Zq_GetPushButtonLayout(ZqControl* button, int32_t* alignment, int32_t* placement);
ZQ_HOST_FUNCTION void Zq_SetPushButtonLayout(ZqControl* button, int32_t alignment, int32_t placement);

// Which edit text or list has the keyboard.
ZQ_HOST_FUNCTION void Zq_SetKeyControl(ZqControl* control);
ZQ_HOST_FUNCTION ZqControl* Zq_GetKeyControl(ZqDialog* dialog);

// For functions that follow the mouse while its button is held: 1 with its new place once it has moved, 0
// when the button was released.
ZQ_HOST_FUNCTION int32_t Zq_TrackMouseDown(ZqControl* control, int32_t* x, int32_t* y);

// ---- Edit texts ----

ZQ_HOST_FUNCTION void Zq_SetEditTextString(ZqControl* field, const char* text);
ZQ_HOST_FUNCTION int32_t Zq_GetEditTextStringSize(ZqControl* field);
ZQ_HOST_FUNCTION void Zq_GetEditTextString(ZqControl* field, char* buffer, int32_t* size);
ZQ_HOST_FUNCTION void Zq_SetEditTextSelection(ZqControl* field, int32_t start, int32_t end);
ZQ_HOST_FUNCTION void Zq_GetEditTextSelection(ZqControl* field, int32_t* start, int32_t* end);
ZQ_HOST_FUNCTION void Zq_SetEditTextInternational(ZqControl* field, int32_t flag);

enum ZqEditTextFilter : int32_t {
  kZqAnyText,
  kZqUnsignedInteger,
  kZqSignedInteger,
  kZqUnsignedReal,
  kZqSignedReal,
  kZqOwnFilter,
};
using ZqEditTextFilterFunction = int32_t (*)(ZqControl* field, const char* text);  // not 0: it may hold that
ZQ_HOST_FUNCTION void Zq_SetEditTextFilter(ZqControl* field, int32_t kind, ZqEditTextFilterFunction function);

// ---- Colour buttons ----

// From 0 to 255. A negative one stays as it is.
ZQ_HOST_FUNCTION void Zq_SetColorButtonColor(ZqControl* button, int32_t red, int32_t green, int32_t blue,
                                             int32_t alpha);
ZQ_HOST_FUNCTION void Zq_GetColorButtonColor(ZqControl* button, int32_t* red, int32_t* green, int32_t* blue,
                                             int32_t* alpha);

// ---- Tabs, and groups with pages ----

ZQ_HOST_FUNCTION int32_t Zq_GetNumTabPanels(ZqControl* tabs);
ZQ_HOST_FUNCTION int32_t Zq_GetCurrentTabPanel(ZqControl* tabs);  // -1 for none
ZQ_HOST_FUNCTION void Zq_SetCurrentTabPanel(ZqControl* tabs, int32_t index);

// ---- Controls that the plug-in draws ----

// In a layout they are groups of style 5 without pages. Places are in the content of the dialog.
enum ZqMousePhase : int32_t { kZqMouseEntered = 1, kZqMouseMoved = 2, kZqMouseLeft = 4 };
using ZqClickFunction = int32_t (*)(ZqControl* control, ZqContext* context, int32_t modifiers, int32_t x,
                                    int32_t y);  // not 0: the control counts as hit
using ZqMouseMovedFunction = void (*)(ZqControl* control, ZqContext* context, int32_t modifiers, int32_t x,
                                      int32_t y, int32_t phase);
ZQ_HOST_FUNCTION void Zq_SetUserControlDraw(ZqControl* control, ZqControlFunction function);
ZQ_HOST_FUNCTION void Zq_SetUserControlClick(ZqControl* control, ZqClickFunction function);
ZQ_HOST_FUNCTION void Zq_SetUserControlMouseMoved(ZqControl* control, ZqMouseMovedFunction function);

// ---- Views that OpenGL draws ----

// In a layout they are of the class "Zq_GLView". Between the begin, which answers 1 where OpenGL is there,
// and the end the plug-in calls OpenGL itself, whenever it likes: the picture stays. All views share one
// context, with its lists and textures, which goes with the last of them.
using ZqGLDrawFunction = void (*)(ZqControl* view);
using ZqGLClickFunction = int32_t (*)(ZqControl* view, int32_t modifiers, int32_t x, int32_t y);
using ZqGLMouseMovedFunction = void (*)(ZqControl* view, int32_t modifiers, int32_t x, int32_t y,
                                        int32_t phase);
ZQ_HOST_FUNCTION void Zq_SetGLDrawFunction(ZqControl* view, ZqGLDrawFunction function);
ZQ_HOST_FUNCTION void Zq_SetGLClickFunction(ZqControl* view, ZqGLClickFunction function);
ZQ_HOST_FUNCTION void Zq_SetGLControlMouseMoved(ZqControl* view, ZqGLMouseMovedFunction function);
ZQ_HOST_FUNCTION int32_t Zq_BeginGLDrawing(ZqControl* view);
ZQ_HOST_FUNCTION void Zq_EndGLDrawing(ZqControl* view);

// Between points of the dialog's content and pixels from the bottom left corner of the dialog.
ZQ_HOST_FUNCTION void Zq_WindowToGL(ZqDialog* dialog, int32_t* x, int32_t* y);
ZQ_HOST_FUNCTION void Zq_GLToWindow(ZqDialog* dialog, int32_t* x, int32_t* y);

// ---- Lists ----

// Rows count from 0.
enum ZqListItemFlags : int32_t { kZqRowSelected = 1, kZqFirstToggle = 2, kZqSecondToggle = 4 };
ZQ_HOST_FUNCTION int32_t Zq_CountListItems(ZqControl* list);
ZQ_HOST_FUNCTION int32_t Zq_InsertListItem(ZqControl* list, int32_t index, const char* text);  // answers 0
ZQ_HOST_FUNCTION int32_t Zq_InsertListItemEx(ZqControl* list, int32_t index, const char* text, int32_t id,
                                             int32_t flags, int32_t style, ZqImage* icon);  // answers its row
ZQ_HOST_FUNCTION void Zq_RemoveListItem(ZqControl* list, int32_t index);
ZQ_HOST_FUNCTION int32_t Zq_ScrollList2Item(ZqControl* list, int32_t index);

ZQ_HOST_FUNCTION void Zq_SetListString(ZqControl* list, int32_t index, const char* text);
ZQ_HOST_FUNCTION int32_t Zq_GetListStringSize(ZqControl* list, int32_t index);
ZQ_HOST_FUNCTION void Zq_GetListString(ZqControl* list, int32_t index, char* buffer, int32_t* size);
ZQ_HOST_FUNCTION int32_t Zq_GetListItemID(ZqControl* list, int32_t index);                 // -1 for none
ZQ_HOST_FUNCTION void Zq_SetListItemStyle(ZqControl* list, int32_t index, int32_t style);  // a ZqTextStyle
ZQ_HOST_FUNCTION int32_t Zq_GetListItemStyle(ZqControl* list, int32_t index);
ZQ_HOST_FUNCTION int32_t Zq_GetListItemFlags(ZqControl* list, int32_t index);
ZQ_HOST_FUNCTION void Zq_SetListItemFlags(
    ZqControl* list, int32_t index, int32_t flags,
    const int32_t* mask);  // all, for null; Zq_InvalControl() shows them
ZQ_HOST_FUNCTION void Zq_SetListItemIcon(ZqControl* list, int32_t index, ZqImage* image);
ZQ_HOST_FUNCTION void Zq_SetListIcon(ZqControl* list, int32_t toggle, ZqImage* image);  // of its column

ZQ_HOST_FUNCTION int32_t Zq_GetListSelectedItem(ZqControl* list);  // the first one, -1 for none
ZQ_HOST_FUNCTION void Zq_SelectListItem(ZqControl* list, int32_t index, int32_t isSelected);
ZQ_HOST_FUNCTION int32_t Zq_IsListItemSelected(ZqControl* list, int32_t index);

enum ZqListFlags : int32_t {
  kZqSelectsSeveral = 0x01,
  kZqRowsCanBeMoved = 0x02,
  kZqHighRows = 0x04,  // with icons
  kZqShowsFirstToggle = 0x08,
  kZqShowsSecondToggle = 0x10,
  kZqRowsCanBeRenamed = 0x20,
};
ZQ_HOST_FUNCTION void Zq_SetListFlags(ZqControl* list, int32_t flags);
ZQ_HOST_FUNCTION int32_t Zq_GetListFlags(ZqControl* list);

// Why one of the list's functions runs.
enum ZqListHit : int32_t {
  kZqHitFirstToggle = 1,
  kZqHitSecondToggle = 2,
  kZqHitWillSelect = 3,  // something else; no function is told
  kZqHitSelected = 4,
  kZqHitMoved = 5,  // rows, to another place
  kZqHitTwice = 6,
  kZqHitIcon = 7,
};
using ZqListItemFunction = void (*)(ZqControl* list, int32_t index, ZqContext* context);
ZQ_HOST_FUNCTION int32_t Zq_GetListHitInfo(ZqControl* list, int32_t* index, int32_t* hit, int32_t* x,
                                           int32_t* y);
ZQ_HOST_FUNCTION void Zq_SetListDoubleClickFunction(ZqControl* list, ZqListItemFunction function);
ZQ_HOST_FUNCTION void Zq_SetListReorderFunction(ZqControl* list, ZqControlFunction function);

// ---- Gradients and graphs ----

// A gradient gives a colour for each x from 0 to 1, a graph a number. A plug-in stores their bytes among its
// parameters, or as parameters of a shader, which gets their handles and asks them here.
using ZqCurve = uintptr_t;  // 1 to 2^32 - 1

struct ZqGradientKey {
  float position;
  float color[4];
  uint32_t flags;  // the plug-in's
};
struct ZqGraphPoint {
  float x, y;
  uint32_t flags;  // the plug-in's
};

enum ZqCurveRequest : int32_t {
  kZqMakeCurve = 100,     // for the curve 0; data: ZqCurve*, out
  kZqDestroyCurve = 101,  // data: null

  kZqEvaluate = 200,              // data: float x, in; then float[4], or the graph's one float, out
  kZqGradientSetSpread = 201,     // data: float*, how far a key reaches; 1 at first
  kZqGradientSetIntensity = 202,  // data: float*, by which the last three numbers of a colour are multiplied
  kZqGradientReset = 203,         // to two keys; data: null
  kZqGraphReset = 201,            // to two points; data: null
  kZqGraphGetMode = 202,          // data: int32_t*, a ZqGraphMode
  kZqGraphSetMode = 203,

  // With a buffer as data and its size as count.
  kZqGetStoredSize = 204,  // data: int32_t*, out
  kZqStore = 205,
  kZqReadStored = 206,

  // Data: ZqGradientKey* or ZqGraphPoint*. Count: an index.
  kZqCountKeys = 207,  // data: int32_t*, out
  kZqGetKey = 208,
  kZqSetKey = 209,
  kZqInsertKey = 210,    // before another one
  kZqSetAllKeys = 211,   // count: how many
  kZqDeleteKey = 212,    // data: null
  kZqGetMostKeys = 213,  // data: int32_t*; 24 at first
  kZqSetMostKeys = 214,
};
enum ZqGraphMode : int32_t { kZqLinear, kZqSmooth, kZqSpline };

// 0; -1 for what is no such curve; -2 for an unknown request; -3 for an index that is not there; -4 for null
// where data is needed, and the other way round; -5 when memory runs out. What can't be stored or read gives
// -4 for gradients and -3 for graphs.
ZQ_HOST_FUNCTION int32_t Zq_GradientDataRequest(ZqCurve gradient, int32_t request, int32_t count, void* data);
ZQ_HOST_FUNCTION int32_t Zq_GraphDataRequest(ZqCurve graph, int32_t request, int32_t count, void* data);

// Reserved: -1.
ZQ_HOST_FUNCTION int32_t Zq_GradientControlRequest(ZqCurve gradient, int32_t request, int32_t count,
                                                   void* data);
ZQ_HOST_FUNCTION int32_t Zq_GraphControlRequest(ZqCurve graph, int32_t request, int32_t count, void* data);

// ---- Reserved for QuickTime, which no host has today: -2 ----

ZQ_HOST_FUNCTION int32_t Zq_FileRefToFSSpec(ZqFile* file, void* spec);
ZQ_HOST_FUNCTION int32_t Zq_DialogToWindowPtr(ZqDialog* dialog, void** port);
ZQ_HOST_FUNCTION int32_t Zq_ImageBufferToGWorld(ZqImage* image, void** world);
