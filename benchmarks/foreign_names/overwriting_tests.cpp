// Checks that builds, conversions and exports never overwrite anything without asking. For each file that
// they write, this test first creates something else with the same name, such as a source file, a symbolic
// link, a pipe or a folder.
#include <sys/stat.h>

#include "../../infobase_builder/testing/fixture.h"
#include "filters/kit/file_overwrite_protection.h"
#include "infobase_builder/builds/build_run.h"
#include "infobase_builder/projects/unsafe_project_content_scan.h"
#include "simulated_home.h"

namespace infobase_builder {
namespace {

namespace fs = std::filesystem;

using Look = std::map<std::string, std::string>;  // contents of the folder, by path

class TakenNames : public ProductionTest, protected RunWatcher {
 protected:
  struct Kind {
    const char* name;
    std::function<void()> run;
    bool readsSources = true, isOfProject = true;
    std::string chosen = {};  // the output file that the user has chosen; it may be a symbolic link
  };
  enum Thing { kFile, kIncluded, kAttached, kSource, kLinkToFile, kLinkToNew, kLinkToFolder, kPipe, kFolder };

  bool Confirm(const std::string& question) override {
    questions_ += question + '\n';
    return agrees_;
  }
  void AddMessage(const std::string&) override {}
  void OnProgress() override {}

  // Removes the lock number and the checksum of its region from the header of an infobase. Each program that
  // opens an infobase for editing writes a new random lock number (see
  // engine/storage/infobase_file/page_file_header_layout.h).
  static std::string WithoutLockNumber(std::string infobase) {
    for (const size_t region : {704, 704 + 1792})
      for (const auto& [offset, size] : {std::pair(28, 4), std::pair(62, 2)})
        if (region + 64 <= infobase.size()) infobase.replace(region + offset, size, size, '\0');
    return infobase;
  }
  static Look See() {
    Look seen;
    for (const auto& entry : fs::recursive_directory_iterator(".")) {
      std::string& content = seen[entry.path().string().substr(2)];
      if (entry.is_symlink()) {
        content = "to " + fs::read_symlink(entry.path()).string();
      } else {
        content = entry.is_regular_file() ? WithoutLockNumber(Get(entry.path()))
                  : entry.is_directory()  ? "folder"
                                          : "pipe";
      }
    }
    return seen;
  }

  // Creates a small project whose export consists of several files.
  void PutProject() {
    for (const auto& entry : fs::directory_iterator(".")) fs::remove_all(entry);
    document_.emplace(builds_);
    document_->SetTitle("book");
    WriteFile("form.pdf", "form");
    WriteFile("own.def", "<LN:Part><OD:DL:Form,pdf,\"form.pdf\">");
    WriteFile("own.tmf", "<DI:\"own.def\"><RD:Part>one<DL:,Form>x<EL><RD:Part>two");
    document_->InsertFiles({"own.tmf"}, kFlatFileFilter);
  }
  void PutAll() {
    PutProject();
    if (infobase_.empty()) {
      Execute(Step("Create", kCreate));
      infobase_ = Get("book.tav");
      PutProject();
    }
    WriteFile("book.tav", infobase_);
  }

  template <class What>
  void Execute(const What& what) {
    // If the project contained paths from other people, the program would first ask the user about them, and
    // the user would answer No.
    if (!GetForeignPaths(document_->GetProject()).empty()) return;
    infobase_builder::BuildRun(document_->GetProject(), what).Execute(*this);
  }
  Kind Tool(const char* name, const char* key, STEPTYPE type, const char* output, const char* filter = "",
            const char* options = "") {
    return {name,
            [=, this] {
              CStep step = Step(key, type);
              step.outputPath = output;
              step.outputFilter = filter;
              step.outputOptions = options;
              Execute(step);
            },
            type == kConvert || type == kValidate, true, output};
  }
  Kind Build(const char* name, const char* options = "", bool deletes = false) {
    return {name, [=, this] {
              CBuild build = *builds_.GetBuild(name);
              build.SetFlag(kDeleteIntermediate, deletes);
              document_->GetProject().sources.front().options = options;
              Execute(build);
            }};
  }

  // Exports records like the reader. The reader's file dialog asks before an existing file is replaced, so
  // nothing is exported in this case.
  void Export(const char* filter, const std::string& path) {
    if (fs::exists(fs::symlink_status(path))) return;
    tagTAV* infobase = nullptr;
    if (Tav_OpenInfobaseA(GetToolSession()->manager, "book.tav", nullptr, &infobase) != TAV_OK) return;
    const char* all = "";
    tagTAVPAGE* page = nullptr;
    tagTAVBINDER* binder = nullptr;
    Tav_CreateBinderA(infobase, "", 1, &all, &page, &binder);
    const flt::InteractiveRun run(GetToolSession(),
                                  [this](const std::string& question) { return Confirm(question); });
    TXRPROC procedure = nullptr;
    void* context = nullptr;
    tagFLTSESSION* session = nullptr;
    ASSERT_EQ(TavFlt_FromTavApiToFilterA(GetToolSession(), filter, nullptr, infobase, &procedure, &context,
                                         &session),
              0);
    if (TavFlt_OpenOutputFileA(session, path.c_str()) == 0) {
      Tav_ReadPageRecordsA(page, 0, 2, procedure, context);
      TavFlt_CloseOutputFile(session);
    }
    TavFlt_EndFilterSession(session);
    Tav_DestroyBinder(binder);
    Tav_CloseInfobase(infobase);
  }

  std::vector<Kind> ListKinds() {
    constexpr char kParts[] = "{ChainFlt\\FileSplitter:Level=Part}",
                   kHidden[] = "{ChainFlt\\FileSplitter:Level=Part;Format=%D.%F%C.%X}";
    return {
        Build("Initial Build"),
        Build("Final Build"),
        Build("Conversion Build"),
        Build("Conversion Build", "", true),
        Build("Conversion Build", kParts, true),
        Build("Initial Build", "{Transform\\CmdLine:CmdLine=cp %I %O}"),
        Build("Initial Build", "{Transform\\CmdLine:CmdLine=cp %I %O;Ext=txt}"),
        Build("Initial Build", "{Transform\\CmdLine:CmdLine=cp %I %O;Output=made.txt}"),
        Tool("Convert", "Convert", kConvert, "out.tmf", kFlatFileFilter),
        Tool("Convert into parts", "Convert", kConvert, "out.tmf", kFlatFileFilter, kParts),
        Tool("Extract", "Extract", kExtract, "out.tmf", kFlatFileFilter),
        Tool("Extract hidden parts", "Extract", kExtract, "out.tmf", kFlatFileFilter, kHidden),
        Tool("Extract text", "Extract", kExtract, "out.txt", "Text", kParts),
        Tool("Extract RTF", "Extract", kExtract, "out.rtf", "RTF", "{Transform\\CmdLine:CmdLine=cp %I %O}"),
        Tool("Validate", "ValToVDB", kValidate, "report.tav"),
        Tool("Validate Infobase", "ValTavToVDB", kValidateInfobase, "report.tav"),
        Tool("Optimize", "Optimize", kOptimize, "small.tav"),
        Tool("Confirm", "Confirm", kConfirm, ""),
        {"Export", [this] { Export(kFlatFileFilter, "out.tmf"); }, false, false, "out.tmf"},
        {"Export text", [this] { Export("Text", "out.txt"); }, false, false, "out.txt"}};
  }

  // Creates a file, a link or something else with this name, as specified by `thing`. Returns false if this
  // isn't possible.
  bool Take(const std::string& name, Thing thing) {
    const std::string home = foreign_names::fs::path(getenv("HOME"));
    fs::remove_all(name);
    if (const fs::path folder = fs::path(name).parent_path(); !folder.empty()) fs::create_directories(folder);
    switch (thing) {
      case kFile:
        WriteFile(name, "mine");
        return true;
      case kIncluded:
        WriteFile(name, "<RD>mine");
        WriteFile("own.tmf", "<FI:\"" + name + "\">" + Get("own.tmf"));
        return true;
      case kAttached:
        WriteFile(name, "mine");
        WriteFile("own.def", "<OD:DL:Mine,x,\"" + name + "\">" + Get("own.def"));
        return true;
      case kSource:
        WriteFile(name, "mine");
        user_.answersYes = false;  // doesn't leave out files that have the name of an output file
        document_->InsertFiles({name}, "Text");
        user_.answersYes = true;
        return true;
      case kLinkToFile:
        fs::create_symlink(home + "/notes.txt", name);
        return true;
      case kLinkToNew:
        fs::create_symlink(home + "/new", name);
        return true;
      case kLinkToFolder:
        fs::create_symlink(home + "/.ssh", name);
        return true;
      case kPipe:
        return mkfifo(name.c_str(), 0600) == 0;
      case kFolder:
        WriteFile(name + "/mine", "mine");
        return true;
    }
    return false;
  }

  foreign_names::Home home_;
  std::optional<CAtelierDoc> document_;
  std::string infobase_, questions_;
  bool agrees_ = true;
};

TEST_F(TakenNames, AreNeverOverwrittenWithoutAQuestion) {
  const std::vector<Kind> kinds = ListKinds();
  std::set<std::string> names;
  for (const Kind& kind : kinds) {
    PutAll();
    const Look before = See();
    kind.run();
    for (const auto& [name, content] : See())
      if (!before.contains(name) || before.at(name) != content) names.insert(name);
  }
  EXPECT_GT(names.size(), 20u) << testing::PrintToString(names);

  for (const std::string& name : names) {
    for (const Kind& kind : kinds) {
      for (int thing = kFile; thing <= kFolder; ++thing) {
        for (const bool agrees : {true, false}) {
          if (!agrees && questions_.empty()) break;
          agrees_ = agrees;
          SCOPED_TRACE(std::string(kind.name) + " over " + name + ", thing " + std::to_string(thing) +
                       (agrees_ ? ", Yes" : ", No"));
          PutAll();
          Take(name, static_cast<Thing>(thing));
          const Look before = See();
          questions_.clear();
          kind.run();
          const Look after = See();
          // An included or attached file with the name of the log doesn't count as read, because these files
          // aren't known yet when the log is created.
          const bool isRead = thing == kSource ? kind.isOfProject
                                               : kind.readsSources && name != "book.log" &&
                                                     (thing == kIncluded || thing == kAttached);
          for (const auto& [path, content] : before) {
            if (path.find("~VDB/") != path.npos) continue;  // a temporary folder of the program
            const bool isAsked = agrees_ && questions_.find('/' + path) != questions_.npos;
            const bool isSame = after.contains(path) && after.at(path) == content;
            // A link to a file that doesn't exist may be replaced with the output file.
            if (path == kind.chosen && thing == kLinkToNew) continue;
            // Only transforms write files with this extension, so they may overwrite an existing one.
            if (path.ends_with(".TR1") && thing == kFile) continue;
            EXPECT_TRUE(isSame || (isAsked && !(isRead && path == name))) << path << "\n" << questions_;
          }
          const std::vector<std::string> changes = home_.TakeChanges();
          EXPECT_TRUE(changes.empty() || name == kind.chosen) << changes[0] << "\n" << questions_;
        }
      }
    }
  }
}

}  // namespace
}  // namespace infobase_builder
