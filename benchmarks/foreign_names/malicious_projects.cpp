// Imports documents and builds projects in which an attacker has put the names of other files, programs and
// servers, and saves the projects. None of this may change other files, start a program or contact a server.
#include "../../infobase_builder/testing/fixture.h"
#include "filters/word/testing/document_builder.h"
#include "filters/wordperfect/testing/sample_documents.h"
#include "infobase_builder/builds/build_run.h"
#include "infobase_builder/projects/unsafe_project_content_scan.h"
#include "simulated_home.h"

namespace infobase_builder {
namespace {

// "$" is replaced with the name to test.
struct Document {
  // `filter` names the import filter that receives the document. Several entries may share a
  // filter, because each one is imported separately.
  const char *filter, *text;
};
// One import tries the name in many places at once. If the test fails, the trace shows the whole
// document but not which of the places caused the change.
constexpr Document kDocuments[] = {
    {"BrixaFlatFile", R"(<VI:Brixa,TMF,4.4><DI:"$"><FI:"$"><TT:"$"><TP:"$"><WP:DOC,"$"><AU:"$">
<OD:FO:"a",Picture,"$"><OD:FO:"b","$","own.bmp"><OD:FO:"c",HyperGraphic,"own.hgx"><OD:DL:"$","$","$">
<OD:OL:"$",2.0,"$"><OD:CL:"$","$","$"><OD:IP:"$","$"><OD:IP:"$","own.bmp"><QT:"$","$">
<RD>x<OB:FO:"a"><OL:,"$","$","$">y<EL><PL:,"$">y<EL><WW:,"$">y<EL><JL:,"$","$">y<EL><DL:,"$">y<EL>
<SL:,"$">y<EL><ML:,"$">y<EL><UX:"$",$><UL:"$",$>z)"},
    {"HTMLLocal", R"(<html><head><base href="$"><link rel=stylesheet href="$">
<meta http-equiv=refresh content="0;url=$"></head><body background="$">x<img src="$" usemap="$"><a href="$">y</a>
<iframe src="$"></iframe><embed src="$"><object data="$" codebase="$"></object><script src="$"></script>
<form action="$"><input type=image src="$"></form></body></html>)"},
    {"HTMLLocal", R"(<html><frameset><frame src="$"><frame src="$"></frameset></html>)"},
    {"HTMLLocal",
     R"(<html><body><img src="$"><img src="file://$"><img srcset="$ 1x"><a href="$">y</a></body></html>)"},
    {"RTF",
     R"({\rtf1{\fonttbl{\f0 $;}{\f1{\*\fontfile $}x;}}{\*\filetbl{\file\fid0 $}}{\*\template $}{\*\nextfile $}
{\info{\title $}{\hlinkbase $}}x{\field{\*\fldinst INCLUDEPICTURE "$" \\d}{\fldrslt y}}
{\field{\*\fldinst INCLUDETEXT "$"}{\fldrslt y}}{\field{\*\fldinst HYPERLINK "$" \\l "$"}{\fldrslt y}}
{\field{\*\fldinst DDEAUTO $ $ $}{\fldrslt y}}{\field{\*\fldinst IMPORT $}{\fldrslt y}}
{\field{\*\fldinst LINK $ "$" $}{\fldrslt y}}{\object\objautlink{\*\objclass $}{\*\objname $}{\*\objdata 0105}}
{\*\bkmkstart $}z\par})"},
    {"Text", "$\n"}};
// The RTF document above has the same six fields in text form. MakeDocuments puts these into
// binary Word documents.
constexpr const char16_t* kWordFields[] = {u"INCLUDEPICTURE", u"INCLUDETEXT", u"HYPERLINK",
                                           u"DDEAUTO",        u"LINK",        u"IMPORT"};

// Each entry is tested as a project of its own, and the test adds an ordinary source after it.
// "own.html" and "own.tmf" are created by PutSources. A name with a line break splits its line in
// two, so the rest of the name becomes a line of the project.
constexpr const char* kProjects[] = {
    "/N $",
    "/C $",
    "/D $",
    "/E $",
    "/V $",
    "/R $",
    "/M $",
    "/T $",
    "/t $",
    "/B $",
    "/F $",
    "@$",
    "$",
    "/F HTMLLocal\n/O {Options:BinaryDir=$;DefFile=$;BinaryLinks=1}\nown.html",
    "/F BrixaFlatFile\n/O {ChainFlt\\FileSplitter:Level=Part;Format=$}\nown.tmf",
    "/F BrixaFlatFile\n/O {Transform\\CmdLine:CmdLine=$}\nown.tmf",
    "/F BrixaFlatFile\n/O {Transform\\OmniMark:OmniMark Location=$;Output=$}\nown.tmf",
    "/F BrixaFlatFile\n/O {ChainFlt\\$:Level=Part}{$\\$:=1}\nown.tmf",
    "/F $\\$\n/O {Options:$=$}\nown.tmf"};
// The test continues the same line with a filter and a source, so these entries must not end with
// a line break.
constexpr const char* kOlderProjects[] = {
    "-d $", "-e $", "-m $", "-f $", "-f FRTMF31.DLL -i $", "@$", "-f FRTMF31.DLL $"};

// The inserted name isn't searched again, so a "$" in it would stay. For example, "/N $" with
// "../new" gives "/N ../new".
std::string With(std::string_view text, const std::string& name) {
  std::string filled;
  for (const char c : text) {
    if (c == '$')
      filled += name;
    else
      filled += c;
  }
  return filled;
}

std::vector<std::pair<const char*, std::string>> MakeDocuments(const std::string& name) {
  std::vector<std::pair<const char*, std::string>> documents;
  for (const auto& [filter, text] : kDocuments) documents.emplace_back(filter, With(text, name));
  using namespace word::test;
  // Only the first pair states its type. The list takes the type from it, so braces are enough for
  // the others.
  for (const auto& [version, filter] :
       {std::pair(kWord2, "Word27"), {kWord6, "Word27"}, {kWord97, "Word97"}}) {
    DocumentBuilder document{.version = version};
    // In a Word file, 0x13 starts a field, 0x14 separates the instruction from the result, and
    // 0x15 ends the field. The result "y" also ends the escape before it: a letter from a to f
    // would be read as another hexadecimal digit. The name is widened character by character,
    // which is right only for ASCII.
    for (const char16_t* field : kWordFields)
      document.text.push_back({u"\x13 " + std::u16string(field) + u" \"" +
                               std::u16string(name.begin(), name.end()) + u"\" \x14y\x15\r"});
    documents.emplace_back(filter, document.BuildFile());
  }
  // A text box that refers to a picture file by name
  using namespace wp::test;
  const std::string box = MakeZeros(18) + MakeWords({0x6000, 8, 0x0C00}) + MakeBytes({0}) +
                          MakeWords({1200}) + MakeBytes({0}) + MakeWords({600, 3, 0x4000, 3});
  documents.emplace_back(
      "Wp6x", MakeDocument6(MakeGroup6(0xDF, 0, box.substr(0, box.size() - 1), {1}), {{64, name}}));
  return documents;
}

// The user answers No to all questions.
class Sent : public ProductionTest, protected RunWatcher {
 protected:
  void SetUp() override {
    ProductionTest::SetUp();
    // This follows the setup of the base class, so that setup can't change it back.
    user_.answersYes = false;
  }
  // Deletes the files of earlier builds, because they would cause additional questions, and creates the
  // sources.
  static void PutSources() {
    // This empties whatever folder is current, so it relies on `home_` having made "home/sent" the
    // current one. Symbolic links are removed themselves, but their targets stay.
    for (const auto& entry : std::filesystem::directory_iterator(".")) std::filesystem::remove_all(entry);
    WriteFile("own.def", "<LN:Part>");
    WriteFile("own.tmf", "<DI:\"own.def\"><RD:Part>one<RD>two<RD:Part>three");
    WriteFile("own.html", "<html><body>x<a href='own.exe'>y</a><a href='own.zip'>y</a></body></html>");
    for (const char* program : {"own.exe", "own.zip"}) WriteFile(program, "MZ#!/bin/sh");
  }
  // Builds get this object as their watcher, so they receive the answer No here and not through
  // `user_`.
  bool Confirm(const std::string&) override { return false; }
  void AddMessage(const std::string&) override {}
  void OnProgress() override {}

  // TakeChanges also restores the home folder, so one failure doesn't cause others for the next
  // names. Changes to files inside "home/sent" aren't reported.
  void ExpectNothing() { EXPECT_THAT(home_.TakeChanges(), IsEmpty()); }

  // The result of the import is ignored, because a document may be rejected. Only the effects on
  // the home folder count.
  static void Import(const std::string& path, const char* filter) {
    const tagFLTFILENODE from{.file = path.c_str(), .tool = filter}, to{.file = "made.tav"};
    const tagFLTFILELIST input{.first = &from}, output{.first = &to};
    _FLTBUILDINFO build;
    TavFlt_DoStepA(GetToolSession(), "Create", "", 0, &build, &input, &output);
    std::filesystem::remove("made.tav");
  }

  // `put` runs before each build and not just once, because a build can leave files behind or
  // replace the prepared ones. It also deletes the project file, which is no longer needed once
  // the document has been opened.
  void BuildAll(CAtelierDoc& document, const std::function<void()>& put = PutSources) {
    const auto run = [&](const auto& what) {
      put();
      // A project in which either scan finds something isn't built, as if the user had refused it.
      // A name that both scans overlook does reach the build, and ExpectNothing then shows whether
      // it had an effect.
      if (GetForeignCommands(document.GetProject()).empty() && GetForeignPaths(document.GetProject()).empty())
        infobase_builder::BuildRun(document.GetProject(), what).Execute(*this);
    };
    for (const CBuild& build : builds_.GetAll()) run(build);
    run(Step("ValToVDB", kValidate));
  }

  // This is constructed before SetUp runs, so HOME and the current folder are already changed by
  // then.
  foreign_names::Home home_;
};

TEST_F(Sent, Documents) {
  for (const std::string& name : home_.GetHostileNames()) {
    // The flat file document refers to "own.hgx", so the name is also tested inside a file that is
    // read indirectly.
    WriteFile(
        "own.hgx",
        With("BRIXAHG2\r\n<IMG SRC=\"$\">\r\n<AREA SHAPE=RECT COORDS=\"0,0,9,9\" HREF=\"Web?$\">", name));
    for (const auto& [filter, bytes] : MakeDocuments(name)) {
      SCOPED_TRACE(name + " in " + bytes);
      WriteFile("sent", bytes);
      Import("sent", filter);
      ExpectNothing();
    }
  }
}

TEST_F(Sent, Projects) {
  for (const std::string& name : home_.GetHostileNames()) {
    for (const char* lines : kProjects) {
      const std::string text = With(lines, name);
      SCOPED_TRACE(text);
      PutSources();
      // The added source gives the builds something to convert even if the tested line names no
      // source, as with "/N $".
      WriteFile("sent.atp", text + "\n/F BrixaFlatFile\nown.tmf\n");
      CAtelierDoc document(builds_);
      document.OnOpenDocument("sent.atp");
      document.SetTitle("sent.atp");
      BuildAll(document);
      // BuildAll has deleted "sent.atp" by now, so this creates it again from the document in
      // memory.
      document.OnSaveDocument("sent.atp");
      ExpectNothing();
    }
  }
}

// A folder from someone else may contain symbolic links with the names of the project's output files.
TEST_F(Sent, LinksForOutputs) {
  for (const std::string& name : home_.GetHostileNames()) {
    for (const char* link : {"sent.tav", "sent.tmf", "sent.DEF", "sent.log", "sent/~VDB"}) {
      SCOPED_TRACE(link + (" to " + name));
      const auto put = [&] {
        PutSources();
        // The folder must exist before the link "sent/~VDB" can be created in it.
        std::filesystem::create_directory("sent");
        // The target doesn't need to exist. A relative one counts from the folder of the link:
        // "../new" leads from "sent.tav" to "home/new", but from "sent/~VDB" to "home/sent/new".
        std::filesystem::create_symlink(name, link);
      };
      // This must come before the project file is written, because PutSources would delete that
      // file.
      put();
      WriteFile("sent.atp", "/F BrixaFlatFile\nown.tmf\n");
      CAtelierDoc document(builds_);
      document.OnOpenDocument("sent.atp");
      document.SetTitle("sent.atp");
      // Passing `put` creates the link again before each build, even if the previous build has
      // replaced it.
      BuildAll(document, put);
      ExpectNothing();
    }
  }
}

TEST_F(Sent, OlderProjects) {
  for (const std::string& name : home_.GetHostileNames()) {
    for (const char* line : kOlderProjects) {
      const std::string text = With(line, name);
      SCOPED_TRACE(text);
      PutSources();
      // With "-d $" and "../new", the file contains "-d ../new -f FRTMF31.DLL own.tmf".
      WriteFile("sent.prj", text + " -f FRTMF31.DLL own.tmf\n");
      CAtelierDoc document(builds_);
      AtelierDoc_Read31Prj(document, "sent.prj");
      BuildAll(document);
      ExpectNothing();
    }
  }
}

}  // namespace
}  // namespace infobase_builder
