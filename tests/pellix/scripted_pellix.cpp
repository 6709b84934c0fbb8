#include "tests/pellix/scripted_pellix.h"

#include "common/four_char_code.h"
#include "framework/application/documents/dialogs.h"
#include "framework/controls/static_text.h"
#include "framework/desktop/desktop.h"
#include "pellix/render_record.h"

static ScriptedPellix* current;

int32_t PellixMain(InterfaceRec* record) { return current->RunEngine(*record); }

static desktop::ScriptedSide& BeginDesktop() {
  auto side = std::make_unique<desktop::ScriptedSide>();
  desktop::ScriptedSide& person = *side;
  desktop::Begin(std::move(side));
  return person;
}

ScriptedPellix::ScriptedPellix() : person(BeginDesktop()) { current = this; }
ScriptedPellix::~ScriptedPellix() { desktop::End(); }

bool ScriptedPellix::Run() {
  bool hasStayed = false;
  person.Then([&] { hasStayed = true; }).ChooseMenu("File/Quit");
  exitStatus = PellixAppMain();
  EXPECT_EQ(GetInterfaceRec()->controlFilePath, nullptr);
  return hasStayed;
}

// ---- The engine ----

std::string ScriptedPellix::AddJob(const std::string& name, Job job) {
  const std::string path = folder.Write(name, "");
  jobs[path] = std::move(job);
  return path;
}

void ScriptedPellix::Fail(InterfaceRec& record) {
  record.errorNumber = 41;
  record.errorModule = FourCC("CTRL");
  record.errorKind = -1;
  record.errorMessage = TempPString("100%s wrong %n");
}

int32_t ScriptedPellix::RunEngine(InterfaceRec& record) {
  EXPECT_FALSE(isRendering) << "a render began within another";
  EXPECT_EQ(record.programPath, folder / "Pellix");
  const std::filesystem::path path = record.controlFilePath;
  rendered.push_back(path.stem());
  struct Rendering {
    bool& flag;
    ~Rendering() { flag = false; }
  } rendering{isRendering = true};
  record.progressCallback();
  jobs.at(path)(record);
  return 1;
}

void ScriptedPellix::CallBackAfter(int32_t steps) {
  for (int32_t step = 0; step < steps; ++step) person.TakeStep();
  GetInterfaceRec()->progressCallback();
}

// ---- The screen ----

std::string ScriptedPellix::ShownMessage() {
  FWModalDialog* const dialog = GetFrontModalDialog();
  if (!dialog) return "";
  return std::string(
      dynamic_cast<StaticText&>(*dialog->ViewMngr().GetViewTree()->FirstChild()).GetText().View());
}
