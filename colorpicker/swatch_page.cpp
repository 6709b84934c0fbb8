#include "colorpicker/swatch_page.h"

#include <algorithm>
#include <string>

#include "colorpicker/swatch_display.h"
#include "colorpicker/swatch_files.h"
#include "framework/application/documents/app.h"
#include "framework/controls/text_dialog.h"
#include "framework/controls/user_message.h"
#include "platform/files.h"

namespace {

struct ProgramSwatches {
  CSwatchList list;
  FWShortText<31> currentName;  // of the one that the next picker shows
  bool haveChanged = false;
  bool mayReplaceFile = true;
};
ProgramSwatches swatches;

// What stands in the menu above the swatches, with a separator between.
struct Command {
  const char* title;
  void (SwatchPicker::*run)();
  const char* action;  // for a report that it failed
};
constexpr Command kCommands[] = {
    {"New Swatch...", &SwatchPicker::NewSwatch, "make a swatch"},
    {"Load Swatch...", &SwatchPicker::LoadSwatch, "load the swatch"},
    {"Save Swatch...", &SwatchPicker::SaveSwatch, "save the swatch"},
    {"Rename Swatch...", &SwatchPicker::RenameSwatch, "rename the swatch"},
    {"Delete Swatch...", &SwatchPicker::DeleteSwatch, "delete the swatch"},
    {"Import Color Table...", &SwatchPicker::ImportColorTable, "import the color table"},
};
constexpr int32_t kCommandCount = std::size(kCommands), kFirstSwatch = kCommandCount + 1;
constexpr int32_t kDeleteItem = 4;
static_assert(kCommands[kDeleteItem].run == &SwatchPicker::DeleteSwatch);

constexpr const char* kFileName = "Color Swatches";

}  // namespace

// ---- The file of the program ----

void SwatchPicker::GetSwatchFilePath(FWFilePath* path) {
  *path = "";
  FWApp::Instance()->GetPreferencesFolder(path);
  path->AppendName(kFileName);
}

// Answers the new name of the file, or the old one when that did not work.
static std::string SetAside(const FWFilePath& path) {
  constexpr int32_t kMostFiles = 99;
  FWFilePath newPath = path;
  for (int32_t number = 1; number <= kMostFiles; ++number) {
    const std::string name = std::string(kFileName) + " (damaged " + std::to_string(number) + ")";
    newPath.SetFileName(name.c_str());
    if (platform::RenameToFreeName(path.GetText(), newPath.GetText())) return name;
  }
  return kFileName;
}

static void ReadProgramSwatches(const FWFilePath& path, CSwatchList& list) {
  try {
    ReadSwatchCollection(path, list);
  } catch (FWException& exception) {
    // One that does not open may be sound: another program is at work on it, or it is somebody else's.
    const bool isDamaged = !dynamic_cast<const FWOpenFailedException*>(&exception);
    const std::string name = isDamaged ? SetAside(path) : kFileName;
    swatches.mayReplaceFile = name != kFileName;
    exception.ReportCouldNot(("load the color swatches, which stay in \"" + name + "\",").c_str());
  }
}

// They lay in the current folder before the program had one for its preferences.
static FWFilePath FindSwatchFile() {
  FWFilePath path;
  SwatchPicker::GetSwatchFilePath(&path);
  return path.Exists() ? path : kFileName;
}

void SwatchPicker::LoadSwatches() {
  const FWFilePath path = FindSwatchFile();
  CSwatchList list;
  swatches.mayReplaceFile = true;
  if (path.Exists()) ReadProgramSwatches(path, list);
  const bool areNew = list.Count() == 0;
  if (areNew) AddDefaultSwatches(list);
  swatches.list = std::move(list);
  swatches.haveChanged = areNew;
  StoreSwatches();
}

void SwatchPicker::SwatchesChanged() { swatches.haveChanged = true; }

void SwatchPicker::StoreSwatches() {
  FWFilePath path;
  GetSwatchFilePath(&path);
  const bool isStored = !swatches.haveChanged && path.Exists();
  if (isStored || !swatches.mayReplaceFile) return;
  try {
    WriteSwatchCollection(path, swatches.list);
    swatches.haveChanged = false;
  } catch (FWException& exception) {
    exception.ReportCouldNot("save the color swatches");
  }
}

// ---- The page ----

SwatchPicker::SwatchPicker(FWColorPickerManager& manager) : PickingPage(manager, kSwatchPage, 904) {
  if (swatches.list.Count() == 0) LoadSwatches();
  current = swatches.list.FindByName(swatches.currentName);
  if (current) return;
  current = swatches.list.Get(0);
  swatches.currentName = current->name;
}

static FWOpMenu* MakeMenu() {
  auto* const menu = new FWOpMenu(FWMenuDescription{});
  for (const Command& command : kCommands) menu->AppendItem(new FWOpItem({.title = command.title}));
  menu->AppendItem(new FWOpItem({.title = "-", .flags = FWUserOp::kSeparator | FWUserOp::kDisabled}));
  for (int32_t i = 0; i < swatches.list.Count(); ++i)
    menu->AppendItem(new FWOpItem({.title = swatches.list.Get(i)->name}));
  return menu;
}

void SwatchPicker::BuildViews(int32_t h, int32_t v) {
  display = new CSwatchDisplay(*this);
  display->Init(GetWindow(), FWRect(h, v, h + GetSize().h, v + GetSize().v), current);
  AddView(display);
  AddView(display->GetScroller());
  display->GetScroller()->SetTarget(display);

  menu = new Popup;
  menu->Init(GetWindow(), FWRect(h + 69, v - 24, h + 149, v - 8), "", -1, true);
  menu->SetMenu(MakeMenu(), true);
  AddView(menu);
  ShowCurrentSwatch();
}

void SwatchPicker::Detach() {
  PickingPage::Detach();
  display = nullptr;
  menu = nullptr;
}

void SwatchPicker::ShowCurrentSwatch() {
  menu->SetSelectedItem(kFirstSwatch + swatches.list.IndexOf(current));
  menu->SetBoxText(current->name);
  GetMenu().EnableItem(kDeleteItem, swatches.list.Count() > 1);
}

void SwatchPicker::SelectSwatch(int32_t index) {
  CSwatch* const swatch = swatches.list.Get(index);
  if (!swatch) return;
  current = swatch;
  swatches.currentName = swatch->name;
  display->SetSwatch(swatch);
  ShowCurrentSwatch();
}

void SwatchPicker::AddSwatch(std::unique_ptr<CSwatch> swatch) {
  GetMenu().AppendItem(new FWOpItem({.title = swatch->name}));
  swatches.list.Append(std::move(swatch));
  SwatchesChanged();
  SelectSwatch(swatches.list.Count() - 1);
}

// ---- Commands ----

bool SwatchPicker::ControlHit(FWView* view) {
  if (view != menu) return false;
  const int32_t item = menu->GetSelectedItem();
  ShowCurrentSwatch();  // no command stays selected
  if (item >= kFirstSwatch) SelectSwatch(item - kFirstSwatch);
  if (item < 0 || item >= kCommandCount) return true;
  try {
    (this->*kCommands[item].run)();
  } catch (FWException& exception) {
    exception.ReportCouldNot(kCommands[item].action);
  }
  return true;
}

// Answers false.
static bool Refuse(const std::string& text) {
  FWAskWithDialog({.text = text, .isAlert = true});
  return false;
}

namespace {

class SwatchNameValidator : public FWGetTextDlog::Validator {
 public:
  explicit SwatchNameValidator(const CSwatch* renamed = nullptr) : renamed(renamed) {}
  bool Validate(const FWString& text) override {
    const std::string start = "The name \"" + std::string(text.View()) + "\" is ";
    if (text.GetLength() == 0) return Refuse("You must enter a valid name or cancel.");
    if (decltype(CSwatch::name)(text) != text)  // it would be cut
      return Refuse(start + "too long.\r\rPlease enter a shorter swatch name.");
    const CSwatch* const other = swatches.list.FindByName(text);
    if (!other || other == renamed) return true;
    return Refuse(start + "already in use.\r\rPlease enter a unique swatch name.");
  }

 private:
  const CSwatch* const renamed;  // keeps its name if the person likes
};

}  // namespace

void SwatchPicker::NewSwatch() {
  auto swatch = std::make_unique<CSwatch>();
  SwatchNameValidator validator;
  if (!FWGetText("Enter a name for the new swatch:", &swatch->name, &validator)) return;
  swatch->colors = {{255, 255, 255}, {0, 0, 0}};
  AddSwatch(std::move(swatch));
}

void SwatchPicker::RenameSwatch() {
  FWShortText<31> name = current->name;
  SwatchNameValidator validator(current);
  if (!FWGetText("Enter a new name for the swatch:", &name, &validator) || name == current->name) return;
  GetMenu().GetItem(kFirstSwatch + swatches.list.IndexOf(current))->SetTitle(name);
  current->name = swatches.currentName = name;
  SwatchesChanged();
  ShowCurrentSwatch();
}

void SwatchPicker::DeleteSwatch() {
  const std::string question =
      "Are you sure you want to delete swatch \"" + std::string(current->name.View()) + "\"?";
  if (FWAskWithDialog({.text = question, .first = "Delete", .second = "Cancel"}) != FWQuestion::kFirst)
    return;
  const int32_t index = swatches.list.IndexOf(current);
  GetMenu().DeleteItem(kFirstSwatch + index);
  swatches.list.RemoveAt(index);
  SwatchesChanged();
  SelectSwatch(std::min(index, swatches.list.Count() - 1));
}

static const FWFileType kSwatchFile{0, FourCC("SWCH"), "swa", "Swatch Files"};
static const FWFileType kColorTableFile{0, FourCC("8BCT"), "clu", "Photoshop CLUT Files"};

static bool AskForFile(const char* title, const FWFileType& type, FWFilePath* path) {
  const FWStr<31> text(title);
  FWFileDialog dialog(&text);
  dialog.AddFileType(type);
  if (!dialog.RunOpen()) return false;
  dialog.GetChosenPath(path);
  return true;
}

void SwatchPicker::LoadSwatch() {
  FWFilePath path;
  if (!AskForFile("Load Swatch", kSwatchFile, &path)) return;
  auto swatch = std::make_unique<CSwatch>();
  ReadSwatchFile(path, *swatch);
  AddSwatch(std::move(swatch));
}

void SwatchPicker::SaveSwatch() {
  const FWStr<31> title("Save Swatch");
  FWFileDialog dialog(&title);
  dialog.SetDefaultName(current->name);
  dialog.AddFileType(kSwatchFile);
  if (!dialog.RunSave()) return;
  FWFilePath path;
  dialog.GetChosenPath(&path);
  WriteSwatchFile(path, *current);
}

void SwatchPicker::ImportColorTable() {
  FWFilePath path;
  if (!AskForFile("Open Color Table File", kColorTableFile, &path)) return;
  auto swatch = std::make_unique<CSwatch>();
  path.GetFileName(swatch->name);
  ReadColorTable(path, *swatch);
  AddSwatch(std::move(swatch));
}
