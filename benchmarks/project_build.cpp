// project_build FILE.atp [BUILD]
//
// Runs a project's build without a display. It overwrites and makes folders without asking, and gives up at a
// source whose type it would have to ask for. The status is 0 only when all went well.
#include <cstdio>

#include "production/base/session.h"
#include "production/builds/run.h"
#include "production/document/atelier_doc.h"
#include "uikit/base/locale_resources.h"

namespace {

using namespace production;

class Terminal final : public User, public RunWatcher {
 public:
  bool Tell(MessageKind kind, const std::string& text) override {
    if (kind != kQuestion) std::fprintf(stderr, "%s\n", text.c_str());
    return true;
  }
  TypeChoice ChooseFileType(const std::string& path, const Tools&) override {
    Tell(kWarning, MessageText(2105, {path}));
    return {TypeChoice::kCancel};
  }
  bool Ask(const std::string&) override { return true; }
  void AddMessage(const std::string&) override {}
  void OnProgress() override {}
};

int Complain(const std::string& text) {
  std::fprintf(stderr, "project_build: %s\n", text.c_str());
  return 1;
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 2 || count > 3) return Complain("FILE.atp [BUILD] expected");
  uint32_t locale = 0;
  std::string error;
  uikit::g_hinstResource =
      uikit::Locale_LoadResourceDLL(nullptr, uikit::kDefaultLocaleKey, kResourcePattern, &locale, &error);
  if (!uikit::g_hinstResource) return Complain(error);

  Terminal terminal;
  Session session(terminal);
  BuildList builds;
  int32_t failure = session.Start(locale);
  if (failure == 0) failure = builds.InitBuilds();
  if (failure != 0) return Complain(MessageText(failure));

  CAtelierDoc document(builds);
  if (!document.OnOpenDocument(arguments[1]) || !document.IsWhole()) return 1;
  document.SetPathName(arguments[1]);
  const std::string name = count > 2 ? arguments[2] : document.GetProject().default_build;
  const CBuild* build = builds.GetBuild(name.empty() ? kInitialBuild : name);
  if (!build) return Complain(MessageText(2051) + " (" + name + ")");

  Run run(document.GetProject(), *build);
  run.Execute(terminal);
  std::puts(run.GetStatus().closing_line.c_str());
  return run.GetStatus().outcome == RunStatus::kSuccessful ? 0 : 1;
}
