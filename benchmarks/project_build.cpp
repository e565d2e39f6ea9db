// Usage: project_build FILE.atp [BUILD]
// or: project_build FILE.atp --step KEY [OPTIONS [OUTPUT [FILTER [OPTIONS]]]]
//
// Builds a project, or runs a single step, without a display. Overwrites files and creates folders without
// asking. Builds nothing if readers would lose their notes, or if the type of a source can't be detected. The
// exit status is 0 only if there were no errors; otherwise, the first error with its source and the path of
// the log are printed to standard error.
#include <algorithm>
#include <cstdio>

#include "infobase_builder/base/infobase_and_filter_session.h"
#include "infobase_builder/builds/build_run.h"
#include "infobase_builder/document/atelier_doc.h"
#include "infobase_builder/resources/messages.enu.h"
#include "platform/mixed_text.h"
#include "uikit/base/locale_resources.h"

// The leak checker must ignore memory that fontconfig keeps until the program ends. The WordPerfect filters
// use this library.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions() {
  return "leak:libfontconfig\n";
}

namespace {

using namespace infobase_builder;

void Print(FILE* stream, const std::string& message) {
  std::fprintf(stream, "%s\n", platform::MixedToUtf8(message).c_str());
}

class Terminal final : public User, public RunWatcher {
 public:
  bool ShowMessage(MessageKind kind, const std::string& text) override {
    if (kind != kQuestion) Print(stderr, text);
    return true;
  }
  TypeChoice ChooseFileType(const std::string& path, const Tools&, bool) override {
    ShowMessage(kWarning, GetMessageText(msg::kCannotDetectFormat, {path}));
    return {TypeChoice::kNobodyAsked};
  }
  bool Confirm(const std::string&) override { return true; }
  bool ConfirmLossOfNotes(const std::string& question) override {
    Print(stderr, question);
    return false;
  }
  void AddMessage(const std::string&) override {}
  void OnProgress() override {}
};

int Complain(const std::string& text) {
  Print(stderr, "project_build: " + text);
  return 1;
}

int Execute(infobase_builder::BuildRun run, Terminal& terminal) {
  run.Execute(terminal);
  const RunStatus& status = run.GetStatus();
  const bool isSuccess = status.outcome == RunStatus::kSuccessful;
  if (status.outcome == RunStatus::kFinishedWithFailures)
    Print(stderr, status.failedFile + ": " + status.firstFailure);
  if (status.outcome == RunStatus::kFinishedWithErrors)
    Print(stderr, status.incompleteFile + ": " + status.firstError);
  if (status.outcome == RunStatus::kDeclined) return 1;
  Print(isSuccess ? stdout : stderr, status.closingLine);
  if (!isSuccess && status.hasLog) std::fprintf(stderr, "%s\n", run.GetPlan().log.c_str());
  return isSuccess ? 0 : 1;
}

// Creates the step from the arguments after "--step".
std::optional<CStep> MakeStep(std::vector<std::string> words) {
  words.resize(5);
  CStep step{
      .options = words[1], .outputPath = words[2], .outputFilter = words[3], .outputOptions = words[4]};
  for (const STEPTYPE type : kStepTypes) {
    const Tools tools = ListStepTools(type);
    if (std::ranges::count(tools, words[0], &Tool::key) && step.Init(words[0], type) == 0) return step;
  }
  return std::nullopt;
}

}  // namespace

int main(int count, char** arguments) {
  const bool isStep = count > 3 && arguments[2] == std::string_view("--step");
  if (count < 2 || count > (isStep ? 8 : 3))
    return Complain("FILE.atp [BUILD | --step KEY [OPTIONS [OUTPUT [FILTER [OPTIONS]]]]] expected");
  uint32_t locale = 0;
  std::string error;
  uikit::g_hinstResource =
      uikit::Locale_LoadResourceDLL(nullptr, uikit::kDefaultLocaleKey, kResourcePattern, &locale, &error);
  if (!uikit::g_hinstResource) return Complain(error);

  Terminal terminal;
  InfobaseAndFilterSession session(terminal);
  BuildList builds;
  int32_t failure = session.Start(locale);
  if (failure == 0) failure = builds.InitBuilds();
  if (failure != 0) return Complain(GetMessageText(failure));

  CAtelierDoc document(builds);
  if (!document.OnOpenDocument(arguments[1]) || !document.IsComplete()) return 1;
  document.SetPathName(arguments[1]);
  if (isStep) {
    const std::optional<CStep> step = MakeStep({arguments + 3, arguments + count});
    return step ? Execute({document.GetProject(), *step}, terminal)
                : Complain(GetMessageText(msg::kCannotLoadStep, {arguments[3]}));
  }
  const std::string name = count > 2 ? arguments[2] : document.GetProject().defaultBuild;
  const CBuild* build = builds.GetBuild(name.empty() ? kInitialBuild : name);
  if (!build && count == 2) return Complain(GetMessageText(msg::kNoBuildOfProject, {name}));
  if (!build) return Complain(GetMessageText(msg::kInvalidBuild) + " (" + name + ")");
  return Execute({document.GetProject(), *build}, terminal);
}
