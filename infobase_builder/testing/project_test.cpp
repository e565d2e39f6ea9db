/*
 * Checks projects from reading and writing their files to moving, copying and importing them,
 * choosing file types and confirming risky content. Some tests call functions such as
 * ATProject_Read directly, while others drive a CAtelierDoc and inspect the project that it holds.
 * Questions and messages end up in user_, whose prepared answers decide how an operation
 * continues. TakeMessages empties that record, so the order of the checks matters within a test.
 * Relative names refer to the test's own folder, and folder_ is its full path.
 */
#include <unistd.h>

#include <algorithm>
#include <numeric>
#include <random>
#include <thread>

#include "filters/kit/option_string.h"
#include "fixture.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/projects/copied_project_path_correction.h"
#include "infobase_builder/projects/infobase_to_project_map.h"
#include "infobase_builder/projects/project_file.h"
#include "infobase_builder/projects/unsafe_project_content_scan.h"
#include "infobase_builder/projects/version31_project_parser.h"

namespace infobase_builder {
namespace {

using testing::EndsWith;

class Project : public ProductionTest {
 protected:
  // Writes the text to p/a.atp, so relative names in it refer to p, and each call replaces the
  // file of the call before. The project is returned even if reading fails, so that tests can
  // check what was read up to the error.
  tagATPROJECT Read(std::string_view text, int32_t expected = 0) {
    WriteFile("p/a.atp", text);
    tagATPROJECT project;
    EXPECT_EQ(ATProject_Read(project, "p/a.atp"), expected) << text;
    return project;
  }

  // Joins one to six pieces that are hard to handle in paths and project files: separators, dots,
  // white space, the signs that start options and includes, and the same umlaut as a single byte
  // and as UTF-8. The slash is listed twice to make it twice as likely.
  std::string MakeAwkwardName() {
    constexpr const char* kPieces[] = {"/", "/", ".", "./",   " ",        "-",  "@",
                                       "a", "N", "d", "\xE4", "\xC3\xA4", "\t", "\\"};
    std::string name;
    for (size_t count = 1 + random_() % 6; count > 0; --count)
      name += kPieces[random_() % std::size(kPieces)];
    return name;
  }

  // The fixed seed gives each test the same sequence in every run, so a failing round can be
  // repeated.
  std::mt19937 random_{30};
};

TEST_F(Project, CompletesPathsWithoutShorteningThem) {
  const std::string longName(300, 'x');
  // An empty name or a star is filled in from the title, in which separators become underscores
  // and the single-byte umlaut becomes UTF-8. A star as extension means the default one, whereas
  // .dat is kept. Dots in folder names such as sub.d don't count as the start of an extension.
  for (const auto& [typed, full] :
       std::initializer_list<std::pair<std::string, std::string>>{{"sales", "/v1.2/sales.tav"},
                                                                  {"", "/v1.2/A_B_ \xC3\xA4.1.tav"},
                                                                  {"/x/*.dat", "/x/A_B_ \xC3\xA4.1.dat"},
                                                                  {"law.2025.tav", "/v1.2/law.2025.tav"},
                                                                  {"sub.d\\out", "/v1.2/sub.d/out.tav"},
                                                                  {"a;b.*", "/v1.2/a;b.tav"},
                                                                  {longName, "/v1.2/" + longName + ".tav"}})
    EXPECT_EQ(GetQualifiedPath(typed, "/v1.2", "A/B\\ \xE4.1", "tav"), full);
  EXPECT_EQ(GetQualifiedDirectory("data/v1.2/", "/"), "/data/v1.2");
  // Extensions are cut to three letters.
  EXPECT_EQ(GiveNewExtension("/v1.2/report", ".html"), "/v1.2/report.htm");
  // Sizes are rounded down, and the unit changes late. 11264 is 11 * 1024 and gives 11KB, while
  // one byte less is still shown in bytes. 10241024 is 10001 * 1024, or about 9.77 MB, and gives
  // 9MB.
  for (const auto& [size, text] : {std::pair(11263ull, "11263B"),
                                   {11264, "11KB"},
                                   {10241023, "10000KB"},
                                   {10241024, "9MB"},
                                   {1ull << 33, "8192MB"}})
    EXPECT_EQ(FormatSize(size), text);
}

TEST_F(Project, WritesProjectFileWithoutPasswords) {
  tagATPROJECT project{
      .title = "Sales", .defaultBuild = "Initial Build", .directory = "/tav", .infobase = "/tav/sales.tav"};
  project.buildInfo.title = "Sales";
  project.buildInfo.passPhrase = project.buildInfo.masterPassPhrase = "secret";
  // The second filter differs from the first only in case, so no new /F line is expected. The path
  // /b must be written as /./b, because /b at the start of a line would be read as the option for
  // the build.
  project.sources = {{"/src/a.tmf", "BrixaFlatFile"},
                     {"/b", "brixaflatfile"},
                     {"c.tav", "Infobase", "{Options: PassPhrase=secret; RecID=1; }"}};
  ASSERT_EQ(ATProject_Write(project, "a.atp"), 0);
  EXPECT_THAT(Get("a.atp"),
              testing::StartsWith(
                  "// Project Title\r\n/T Sales\r\n\r\n// Project Infobase\r\n/N /tav/sales.tav\r\n\r\n"
                  "// Project Settings\r\n/B Initial Build\r\n/D /tav\r\n\r\n// Project Source\r\n"
                  "/F BrixaFlatFile\r\n/src/a.tmf\r\n/./b\r\n/F Infobase\r\n/O {Options: RecID=1;"));
  EXPECT_THAT(Get("a.atp"), testing::Not(HasSubstr("secret")));
}

TEST_F(Project, RecognizesOwnHeadingsInAllLanguages) {
  const tagATPROJECT project{
      .title = "Sales", .directory = "/tav", .infobase = "/tav/sales.tav", .sources = {{"a.txt", "Text"}}};
  const auto isHandwritten = [] {
    tagATPROJECT read;
    EXPECT_EQ(ATProject_Read(read, "a.atp"), 0);
    return read.isHandwritten;
  };
  // The headings are written in German or English but read with English resources, so recognizing
  // them can't depend on the current language.
  for (const uint32_t locale : {1031, 1033}) {
    uikit::g_hinstResource = uikit::LoadLocaleDLL(nullptr, locale, kResourcePattern);
    ASSERT_EQ(ATProject_Write(project, "a.atp"), 0);
    uikit::g_hinstResource = uikit::LoadLocaleDLL(nullptr, 1033, kResourcePattern);
    EXPECT_FALSE(isHandwritten()) << Get("a.atp");
  }
  // Existing project files contain these headings. If a heading is changed, the program must still recognize
  // the old text.
  WriteFile("a.atp",
            "// Projekttitel\r\n// Infobase des Projekts\r\n// Projekteinstellungen\r\n// Quellen des "
            "Projekts\r\n");
  EXPECT_FALSE(isHandwritten());
  // Any other remark marks the file as handwritten, even if it resembles a heading.
  WriteFile("a.atp", "// Projekt von Anna\r\n");
  EXPECT_TRUE(isHandwritten());
}

TEST_F(Project, ReadsRandomProjectsAsWritten) {
  // Collects what must survive writing and reading. Paths are compared in resolved form and
  // options in normalized form, because the writer may choose another spelling, such as /./b for
  // /b.
  const auto essence = [](const tagATPROJECT& project) {
    std::vector<std::string> all = {project.title, project.buildInfo.title, project.directory};
    for (const std::string& path : {project.GetInfobase(), project.GetMaster(), project.GetLogDirectory(),
                                    project.GetValidatorDirectory()})
      all.push_back(std::filesystem::path(path).lexically_normal());
    for (const tagSOURCEFILENODE& source : project.sources)
      all.insert(all.end(), {project.GetPath(source), source.filter,
                             flt::FormatOptionString(flt::ParseOptionString(source.options))});
    return all;
  };
  for (int round = 0; round < 50; ++round) {
    // The fixed letters keep the title from starting, and the directory from ending, with white
    // space or a separator.
    tagATPROJECT project{.title = "t" + MakeAwkwardName(),
                         .directory = "/" + MakeAwkwardName() + "x",
                         .infobase = "/" + MakeAwkwardName()},
        read;
    std::ranges::replace(project.directory, '\\', '/');
    // The build title equals the project title in odd rounds and is empty in even ones. Reading
    // must preserve this difference.
    if (round % 2) project.buildInfo.title = project.title;
    // Every third round keeps the random directory, which needn't exist. The other rounds use the
    // test folder and leave each of the four paths empty about once in three times, so that the
    // defaults are compared too.
    if (round % 3) {
      project.directory = folder_;
      for (std::string* path : {&project.infobase, &project.logDirectory, &project.buildInfo.master,
                                &project.buildInfo.validatorDirectory})
        *path = random_() % 3 ? folder_ + "/" + MakeAwkwardName() : "";
    }
    for (int i = 0; i < 30; ++i)
      project.sources.push_back({(random_() % 2 ? folder_ + "/" : "") + MakeAwkwardName(),
                                 random_() % 2 ? "Text" : "Infobase",
                                 random_() % 2 ? "" : "{Options:A=" + MakeAwkwardName() + "}"});
    ASSERT_EQ(ATProject_Write(project, "a.atp"), 0);
    ASSERT_EQ(ATProject_Read(read, "a.atp"), 0);
    ASSERT_EQ(essence(read), essence(project)) << Get("a.atp");
  }
  // None of the projects may cause a warning, however odd its names are.
  EXPECT_THAT(user_.messages, IsEmpty());
}

TEST_F(Project, ProjectsWorkAfterTheirFolderWasMoved) {
  WriteFile("old/a.tmf", "");
  // One source is relative, one is absolute but inside the project's folder, and one is outside.
  // Only the last may keep its path when the folder moves.
  WriteFile("old/law.atp", "/T Law\n/F BrixaFlatFile\na.tmf\n" + folder_ + "/old/sub/b.tmf\n/other/c.tmf\n");
  CAtelierDoc document(builds_);
  // ASSERT_TRUE needs a function without a result, and on failure it leaves only this lambda.
  // Opening a moved project must not mark it as modified, since its paths still fit.
  const auto open = [](CAtelierDoc& opened, const std::string& path) {
    ASSERT_TRUE(opened.OnOpenDocument(path));
    opened.SetPathName(path);
    EXPECT_FALSE(opened.IsModified());
  };
  open(document, folder_ + "/old/law.atp");
  ASSERT_TRUE(document.OnSaveDocument(folder_ + "/old/law.atp"));
  // This second project file lies beside the folder, so it stays where it is when the folder is
  // renamed.
  ASSERT_TRUE(document.OnSaveDocument(folder_ + "/away.atp"));
  std::filesystem::rename("old", "new");

  CAtelierDoc moved(builds_), away(builds_);
  open(moved, folder_ + "/new/law.atp");
  const tagATPROJECT& project = moved.GetProject();
  // The names of the outputs come from the title Law, not from the file name law.
  EXPECT_EQ(project.GetInfobase(), folder_ + "/new/Law.tav");
  EXPECT_EQ(project.GetValidatorDirectory(), folder_ + "/new/Law/~VDB");
  EXPECT_EQ(ATProject_GetLogFile(project), folder_ + "/new/Law.log");
  std::vector<std::string> sources;
  for (const tagSOURCEFILENODE& source : project.sources) sources.push_back(project.GetPath(source));
  EXPECT_THAT(sources, ElementsAre(folder_ + "/new/a.tmf", folder_ + "/new/sub/b.tmf", "/other/c.tmf"));
  // The third folder has its own a.tmf but no sub/b.tmf. The relative name therefore stays and now
  // means the file in the third folder, while the other source is given in full and still points
  // to the new folder.
  WriteFile("third/a.tmf", "");
  moved.SetDefaultDirectory(folder_ + "/third");
  EXPECT_THAT(GetSourcePaths(project), ElementsAre("a.tmf", folder_ + "/new/sub/b.tmf", "/other/c.tmf"));
  EXPECT_EQ(project.GetInfobase(), folder_ + "/new/Law.tav");
  open(away, folder_ + "/away.atp");
  // This file isn't in the folder that was renamed, so it still names the old one, although that
  // no longer exists.
  EXPECT_EQ(away.GetProject().directory, folder_ + "/old");
}

TEST_F(Project, CopiesBehindSymbolicLinksReadTheirOwnFiles) {
  WriteFile("disk/2026/texts/a.tmf", "");
  std::filesystem::create_directory_symlink("disk", "books");
  // Both names lead to the same folder, one directly and one through the link.
  const std::string names[] = {folder_ + "/disk/2026", folder_ + "/books/2026"};
  for (int way : {0, 1}) {
    // The directory uses one name, and the infobase and the source use the other. A mere
    // comparison of text would conclude that they are outside the project's folder. The second
    // round swaps the names.
    tagATPROJECT project{.directory = names[way],
                         .infobase = names[!way] + "/law.tav",
                         .sources = {{names[!way] + "/texts/a.tmf", "Text", ""}}},
        copy;
    ASSERT_EQ(ATProject_Write(project, names[way] + "/law.atp"), 0);
    std::filesystem::copy("disk/2026", "disk/2027", std::filesystem::copy_options::recursive);
    ASSERT_EQ(ATProject_Read(copy, folder_ + "/books/2027/law.atp"), 0);
    EXPECT_EQ(copy.GetPath(copy.sources.at(0)), folder_ + "/books/2027/texts/a.tmf");
    EXPECT_EQ(copy.GetInfobase(), folder_ + "/books/2027/law.tav");
    // The next round copies to the same place, and without an option to overwrite, the copy would
    // fail on existing files.
    std::filesystem::remove_all("disk/2027");
  }
}

TEST_F(Project, SingleFileWithSameNameIsNotACopyOfTheSources) {
  tagATPROJECT project{.file = folder_ + "/new/law.atp", .directory = folder_ + "/old"};
  for (const char* name : {"levels.def", "a.tmf", "b.tmf", "c.tmf"}) {
    WriteFile(std::string("old/") + name, "");
    project.sources.push_back({folder_ + "/old/" + name, "Text", ""});
  }
  // The check comes before each file is written, so it sees zero, one and two of the four sources
  // in the new folder, which isn't enough. With the third file, the folder counts as a copy.
  for (const char* name : {"levels.def", "a.tmf", "b.tmf"}) {
    EXPECT_EQ(FindOriginalFolder(project), "") << name;
    WriteFile(std::string("new/") + name, "");
  }
  EXPECT_EQ(FindOriginalFolder(project), folder_ + "/old");
  // Now the directory is already the new folder, so only the full paths of the sources still point
  // to the original.
  project.directory = folder_ + "/new";
  EXPECT_EQ(FindOriginalFolder(project), folder_ + "/old") << "with sources named in full";
}

TEST_F(Project, RenamedProjectMayReplaceItsInfobase) {
  WriteFile("a.atp", ""), WriteFile("last/a.atp", "");
  // The first maker is in the same folder as b.atp, the second in another one.
  for (const auto& [maker, asks] : {std::pair("a.atp", false), {"last/a.atp", true}}) {
    const std::string file = folder_ + "/" + maker;
    RecordBuilder("law.tav", {.file = file});
    EXPECT_EQ(FindOtherBuilder("law.tav", {.file = folder_ + "/b.atp"}), file);
    std::filesystem::remove(file);
    // If the maker has vanished from the folder of b.atp, then b.atp may be the same project under
    // a new name, and no question is needed. A maker missing from another folder is still
    // reported.
    EXPECT_EQ(FindOtherBuilder("law.tav", {.file = folder_ + "/b.atp"}), asks ? file : "");
  }
}

TEST_F(Project, FirstSaveRenamesEverythingWithDefaultNames) {
  // This file takes the default name, so a new document must choose "Atelier1 2.tav" instead of
  // replacing it.
  WriteFile("Atelier1.tav", "another's");
  WriteFile("garden/a.tmf", "");
  const std::string garden = folder_ + "/garden/";
  // Makes a new document, applies the change and saves it for the first time. Returns the title
  // and the infobase's path relative to the garden folder.
  const auto save = [&](auto change) {
    CAtelierDoc document(builds_);
    document.SetTitle("Atelier1");
    const tagATPROJECT& project = document.GetProject();
    EXPECT_EQ(project.infobase, folder_ + "/Atelier1 2.tav");
    document.InsertFiles({garden + "a.tmf"}, kFlatFileFilter);
    change(document);
    // No file can be created in /proc, so this attempt fails. It must leave the project unchanged,
    // or the names after the next, successful save would be wrong.
    EXPECT_FALSE(document.OnSaveDocument("/proc/garden.atp"));
    EXPECT_TRUE(document.OnSaveDocument(garden + "garden.atp"));
    EXPECT_EQ(project.directory + '/', garden);
    EXPECT_EQ(project.GetValidatorDirectory(), garden + GetFileStem(project.GetInfobase()) + "/~VDB");
    EXPECT_EQ(project.GetLogDirectory(), project.directory);
    // Without full paths in the file, the folder can be moved or copied together with its project.
    EXPECT_THAT(Get("garden/garden.atp"), testing::Not(HasSubstr(folder_)));
    return document.GetTitle() + ' ' + std::filesystem::relative(project.GetInfobase(), garden).string();
  };
  // Only names that the user hasn't chosen follow the file. A chosen title also names the
  // infobase, but a chosen infobase leaves the title to the file name.
  EXPECT_EQ(save([](CAtelierDoc&) {}), "garden garden.tav");
  EXPECT_EQ(save([](CAtelierDoc& document) { document.SetProjectTitle("Roses", true); }), "Roses Roses.tav");
  EXPECT_EQ(save([](CAtelierDoc& document) { document.SetDestInfobase("flowers"); }), "garden flowers.tav");
  EXPECT_EQ(save([&](CAtelierDoc& document) { document.SetDestInfobase(garden + "out/law"); }),
            "garden out/law.tav");
}

TEST_F(Project, FirstSaveMovesLogOfBuild) {
  CAtelierDoc document(builds_);
  document.SetTitle("Atelier1");
  document.SetDestInfobase(folder_ + "/garden/roses.tav");
  tagATPROJECT& project = document.GetProject();
  WriteFile("garden/roses.tav", "");
  // The log is in the default directory, not beside the infobase, because only the infobase was
  // given another folder.
  WriteFile("roses.log", "built");
  // Stands for a finished build of this infobase, so that roses.log counts as the project's log
  // and moves along.
  project.builtInfobase = project.GetInfobase();
  ASSERT_TRUE(document.OnSaveDocument(folder_ + "/garden/garden.atp"));
  EXPECT_EQ(Get("garden/roses.log"), "built");
  EXPECT_FALSE(PathExists("roses.log"));
}

TEST_F(Project, CopiedProjectsNeverUseFilesOfTheOriginal) {
  // Lists the title and all resolved paths, with the project's folder replaced by @. Original and
  // copy then give the same text, unless the copy still points into the original folder, whose
  // path would remain visible.
  const auto describe = [](CAtelierDoc& document, const std::string& folder) {
    const tagATPROJECT& project = document.GetProject();
    std::string text = project.title;
    for (std::string path : {project.GetInfobase(), project.GetMaster(), project.GetValidatorDirectory(),
                             ATProject_GetLogFile(project), project.GetIntermediate(), project.directory,
                             project.GetPath(project.sources.at(0))}) {
      path = std::filesystem::path(path).lexically_normal();
      if (path.starts_with(folder)) path.replace(0, folder.size(), "@");
      text += "\n" + path;
    }
    return text;
  };
  for (int round = 0; round < 40; ++round) {
    SCOPED_TRACE(round);
    // Each round has its own pair of folders, so files from earlier rounds can't influence it.
    const std::string first = folder_ + "/a" + std::to_string(round), second = first + "copy";
    WriteFile(first + "/texts/a.tmf", "");
    CAtelierDoc document(builds_);
    if (random_() % 4 == 0) document.SetProjectTitle(MakeAwkwardName(), random_() % 2);
    document.SetTitle("Atelier1");
    document.InsertFiles({first + "/texts/a.tmf"}, kFlatFileFilter);
    // Remembers whether the last infobase was chosen outside the project's folder, the one case in
    // which it needn't be there after saving.
    bool isElsewhere = false;
    for (int step = random_() % 5; step > 0; --step) {
      std::string name = MakeAwkwardName();
      // Without separators, the random text is a single file name. About half of the names then
      // get a folder in front, either the project's own or one elsewhere.
      std::ranges::replace(name, '/', 'x');
      std::ranges::replace(name, '\\', 'x');
      if (random_() % 2) name.insert(0, random_() % 2 ? first + "/" : folder_ + "/else/");
      switch (random_() % 6) {
        case 0:
          document.SetProjectTitle(name, random_() % 2);
          break;
        case 1:
          document.SetDestInfobase(name);
          isElsewhere = name.starts_with(folder_ + "/else");
          break;
        case 2:
          document.SetMaster(name);
          break;
        case 3:
          document.SetLogPath(name);
          break;
        case 4:
          document.SetValidatorPath(name);
          break;
        default:
          document.SetFlatfile(name);
      }
    }
    std::string file = MakeAwkwardName();
    std::ranges::replace(file, '/', 'x');
    std::ranges::replace(file, '\\', 'x');
    // The letter f keeps the file name from starting with a dot or white space.
    file = "/f" + file + ".atp";
    ASSERT_TRUE(document.OnSaveDocument(first + file));
    document.SetPathName(first + file);
    // Unless the user chose another place, saving must have brought the infobase into the folder
    // that is copied next.
    EXPECT_TRUE(isElsewhere || document.GetProject().GetInfobase().starts_with(first + "/"));
    std::filesystem::copy(first, second, std::filesystem::copy_options::recursive);
    CAtelierDoc copy(builds_);
    ASSERT_TRUE(copy.OnOpenDocument(second + file));
    copy.SetPathName(second + file);
    EXPECT_EQ(describe(copy, second), describe(document, first)) << Get(first + file);
  }
}

TEST_F(Project, AsksOnceWhichFilesACopyWithAbsolutePathsUses) {
  for (const char* file :
       {"2026/texts/a.tmf", "2026/texts/b.tmf", "2027/texts/a.tmf", "2027/texts/b.tmf", "levels.def"})
    WriteFile(file, "");
  // The infobase, the directory and two sources have full paths, and the last source is relative
  // to the common folder. Opened from 2027, the file thus names sources in 2026, although 2027 has
  // files with the same names.
  const std::string text = "/N " + folder_ + "/Law.tav\n/D " + folder_ + "\n/F BrixaFlatFile\n" + folder_ +
                           "/levels.def\n" + folder_ + "/2026/texts/a.tmf\n2026/texts/b.tmf\n";
  const auto open = [&](const std::string& file) {
    WriteFile(file, text);
    CAtelierDoc document(builds_);
    EXPECT_TRUE(document.OnOpenDocument(folder_ + "/" + file));
    document.SetPathName(folder_ + "/" + file);
    const tagATPROJECT& project = document.GetProject();
    // This file is shared by both years and has no counterpart in 2027, so it must stay the same
    // in every case.
    EXPECT_EQ(project.GetPath(project.sources[0]), folder_ + "/levels.def");
    // The document is modified exactly when its paths were switched to 2027, so this flag tells
    // which folder to expect.
    const std::string folder = folder_ + (document.IsModified() ? "/2027" : "/2026");
    EXPECT_EQ(project.GetPath(project.sources[1]), folder + "/texts/a.tmf");
    EXPECT_EQ(project.GetPath(project.sources[2]), folder + "/texts/b.tmf");
    return project.GetInfobase();
  };
  EXPECT_EQ(open("2026/law.atp"), folder_ + "/Law.tav");
  EXPECT_THAT(user_.TakeMessages(), IsEmpty());
  // After the answer Yes, the infobase moves too, so that building the copy doesn't replace the
  // original's infobase.
  EXPECT_EQ(open("2027/law.atp"), folder_ + "/2027/Law.tav");
  EXPECT_THAT(
      user_.TakeMessages(),
      ElementsAre(GetMessageText(msg::kSourcesHaveCopies, {folder_ + "/2027/law.atp", folder_ + "/2026"})));
  user_.answersYes = false;
  // After the answer No, the paths stay as written. The answer is remembered, so opening the file
  // twice leads to a single question.
  for (int round = 0; round < 2; ++round) EXPECT_EQ(open("2027/law.atp"), folder_ + "/Law.tav");
  EXPECT_EQ(user_.TakeMessages().size(), 1u);
}

TEST_F(Project, AsksBeforeSavingDropsCommentsAndIncludes) {
  WriteFile("list.txt", "a.tmf\n");
  WriteFile("a.tmf", "");
  // The first text would lose its remark when saved, the second its include.
  for (const char* text : {"// From the ministry\n/T Law\n", "/T Law\n/F BrixaFlatFile\n@list.txt\n"}) {
    WriteFile("a.atp", text);
    CAtelierDoc document(builds_);
    ASSERT_TRUE(document.OnOpenDocument(folder_ + "/a.atp"));
    user_.answersYes = false;
    // Saving under another name needs no question, because the original file keeps its content.
    EXPECT_TRUE(document.OnSaveDocument(folder_ + "/b.atp"));
    ASSERT_TRUE(document.OnOpenDocument(folder_ + "/a.atp"));
    // With the answer No, saving over the file fails and must leave every byte in place.
    EXPECT_FALSE(document.OnSaveDocument(folder_ + "/a.atp"));
    EXPECT_EQ(Get("a.atp"), text);
    user_.answersYes = true;
    EXPECT_TRUE(document.OnSaveDocument(folder_ + "/a.atp"));
    const std::string warning = GetMessageText(msg::kSavingDropsRemarks, {folder_ + "/a.atp"});
    // One warning comes from the refused attempt and one from the accepted one. Saving as b.atp
    // must not have added a third.
    EXPECT_THAT(user_.TakeMessages(), ElementsAre(warning, warning));
    // The rewritten file has nothing left to lose, so saving it again is silent.
    CAtelierDoc saved(builds_);
    ASSERT_TRUE(saved.OnOpenDocument(folder_ + "/a.atp"));
    EXPECT_TRUE(saved.OnSaveDocument(folder_ + "/a.atp"));
    EXPECT_THAT(user_.TakeMessages(), IsEmpty());
  }
}

TEST_F(Project, WarnsIfVariantHasDifferentSettings) {
  const std::string variant = CopyTool("Text", FLTTYPE_FROM, "Mine").value();
  tagATPROJECT project{.directory = folder_};
  // The second source uses the base filter, whose settings don't change, so the warning must name
  // only the variant.
  project.sources = {{"a.txt", variant}, {"b.txt", "Text"}};
  ASSERT_EQ(ATProject_Write(project, "a.atp"), 0);
  const auto read = [] {
    tagATPROJECT again;
    EXPECT_EQ(ATProject_Read(again, "a.atp"), 0);
    return again.detectionUsed;
  };
  EXPECT_FALSE(read());
  // Changes the variant after the project was written, as if the file had been opened on a
  // computer where the same name has other settings.
  GetToolSession()
      ->tools.GetSubkey(FLTTYPE_FROM)
      .GetSubkey(variant)
      .GetSubkey("Options")
      .Write("TabSize", "3");
  EXPECT_TRUE(read());
  EXPECT_THAT(user_.TakeMessages(), ElementsAre(GetMessageText(msg::kFilterHasOtherSettings, {"Mine"})));
}

TEST_F(Project, ReadsHandwrittenProjectFiles) {
  // A lone carriage return also ends a line. The directory in this included file is relative to
  // p/sub, not to p.
  WriteFile("p/sub/more.txt", "b.txt\r/D data/\n");
  // Mixes the liberties that people take: either sign for options, small letters, a value on the
  // next line, a filter given by its displayed name, and an include with a backslash and different
  // case.
  tagATPROJECT project = Read("//\n-t " + std::string(200, 'x') +
                              "\n/p secret\n/n\nx.tav\n/O lost\n/f Brixa Flat File\n"
                              "/O kept\n/home/a.tmf\n@ sub\\MORE.TXT\n/L /data/c.tmf\n/Z ignored");
  // Titles are cut to 127 characters.
  EXPECT_EQ(project.title, std::string(127, 'x'));
  EXPECT_EQ(project.buildInfo.title, "");
  EXPECT_EQ(project.buildInfo.passPhrase, "secret");
  EXPECT_EQ(project.GetInfobase(), folder_ + "/p/sub/data/x.tav");
  ASSERT_THAT(GetSourcePaths(project), ElementsAre("/home/a.tmf", "b.txt", "/data/c.tmf"));
  // The first /O is lost because the filter follows it. The second applies only to the next
  // source, so b.txt has no options, whereas the filter stays in force even across the include.
  EXPECT_EQ(project.sources[0].options + project.sources[1].options + project.sources[2].filter,
            "keptBrixaFlatFile");
  EXPECT_EQ(Read("").directory, folder_ + "/p");
  // Tries the umlaut as a single byte and as UTF-8. Texts such as titles and passwords are
  // converted to the single-byte form when read, but paths must keep their bytes, or the files
  // wouldn't be found.
  for (const char* name : {"B\xFC", "B\xC3\xBC"}) {
    const std::string path = std::string("DefFile=") + name, map = std::string("[Levels] DefFile=") + name;
    project =
        Read("/t " + std::string(name) + "\n/P " + name + "\n/A " + name + "\n/F Text\n/O {Options: " + path +
             "; " + name + "=" + name + "; " + map + "; } \n" + name + "\n");
    const _FLTBUILDINFO& info = project.buildInfo;
    EXPECT_EQ(project.title + info.passPhrase + info.masterPassPhrase,
              "B\xFC"
              "B\xFC"
              "B\xFC");
    EXPECT_EQ(project.sources[0].path, name);
    // DefFile is a path only in the Options section, so its bytes stay. The entry of the same name
    // in Levels is ordinary text and is converted.
    EXPECT_EQ(project.sources[0].options, "{Options: " + path + "; B\xFC=B\xFC; [Levels] DefFile=B\xFC; } ");
    ASSERT_EQ(ATProject_Write(project, "b.atp"), 0);
    EXPECT_THAT(Get("b.atp"), HasSubstr(path + "; B\xC3\xBC=B\xC3\xBC; [Levels] DefFile=B\xC3\xBC; }"));
  }

  // The file includes itself, a missing file or a folder, or contains a zero byte. Each case is an
  // error, but the source before it is kept. The last text needs an explicit length, because a
  // zero byte ends a C string.
  for (const std::string_view rest : {std::string_view("@a.atp"), {"@missing"}, {"@sub"}, {"\0b", 2}})
    EXPECT_THAT(GetSourcePaths(Read("/F Text\na\n" + std::string(rest), kNotLoaded)), ElementsAre("a"));
}

TEST_F(Project, DamagedFilesCauseAnErrorOrAnIncompleteProject) {
  // Contains items of both file formats, since the same text is given to both readers.
  const std::string sound =
      "// x\r\n/T a\r\n/D d\r\n-f Text\r\n/O {a:b}\r\n/a/b\r\n@ i\r\n-i s -y 64 x -d o\r\n/L ./c\r\n";
  WriteFile("i", "-f Text j");
  for (int round = 0; round < 150; ++round) {
    // Cuts the text at a random point, keeping at least one character, so that the modulo below
    // never divides by zero.
    std::string text = sound.substr(0, 1 + random_() % sound.size());
    // Every fourth round is only cut. The others get up to three changed characters, the last of
    // which has a meaning in project files and the rest of which are random bytes.
    for (int i = round % 4; i > 0; --i)
      text[random_() % text.size()] = i == 1 ? "/-@ \n"[random_() % 5] : static_cast<char>(random_());
    WriteFile("a.atp", text);
    tagATPROJECT project;
    CreateProject old;
    EXPECT_THAT(ATProject_Read(project, "a.atp"), testing::AnyOf(0, kNotLoaded));
    EXPECT_THAT(CreateProject_Read(old, "a.atp"), testing::AnyOf(0, kNotLoaded));
  }
}

TEST_F(Project, FillsInDefaultsAndKeepsFileIfSavingFails) {
  CAtelierDoc document(builds_);
  // The part after the dot isn't an extension and must survive in all the default names.
  document.SetTitle("law.2025");
  document.OnNewDocument();
  const tagATPROJECT& project = document.GetProject();
  EXPECT_EQ(project.infobase, folder_ + "/law.2025.tav");
  EXPECT_EQ(project.buildInfo.validatorDirectory, folder_ + "/law.2025/~VDB");
  EXPECT_EQ(ATProject_GetLogFile(project), folder_ + "/law.2025.log");
  EXPECT_EQ(project.defaultBuild, "Initial Build");

  // This is the project's own infobase in another spelling. It can't be its own master, so the
  // setting is refused.
  document.SetMaster("./law.2025.tav");
  EXPECT_EQ(project.buildInfo.master, "");
  document.SetMaster("Law");
  // The same rule applies in the other direction: the infobase may not become the master that was
  // just set.
  document.SetDestInfobase(folder_ + "/Law.tav");
  EXPECT_EQ(project.infobase, folder_ + "/law.2025.tav");
  user_.answersYes = false;
  // After the answer No, the missing folder is dropped and only the file name is used, in the
  // default directory. This law.tav isn't the master Law.tav, because case matters here.
  document.SetDestInfobase("missing/law");
  EXPECT_EQ(project.infobase, folder_ + "/law.tav");

  WriteFile("a.atp", "old");
  // In a file made of lines, a path with a line break couldn't be read back. Saving must therefore
  // fail before it touches the old content.
  document.SetReport("two\nlines");
  EXPECT_FALSE(document.OnSaveDocument("a.atp"));
  EXPECT_THAT(user_.TakeMessages(), Contains(HasSubstr(GetMessageText(msg::kPathHasLineBreak))));
  EXPECT_EQ(Get("a.atp"), "old");
  EXPECT_TRUE(document.NeedsName());
  document.SetReport("");
  EXPECT_FALSE(document.OnSaveDocument("missing/a.atp"));
  EXPECT_THAT(user_.TakeMessages(), Contains(HasSubstr("missing/a.atp'!\nThe folder does not exist.")));
}

TEST_F(Project, IncompleteProjectsNeedANewName) {
  // The extension is accepted in capitals. The missing include makes the project incomplete but
  // still lets it open.
  WriteFile("a.ATP", "/V /data/~VDB/../letters\n@missing");
  CAtelierDoc document(builds_);
  EXPECT_FALSE(document.OnOpenDocument("a.prj"));
  ASSERT_TRUE(document.OnOpenDocument("a.ATP"));
  document.SetPathName("a.ATP");
  EXPECT_THAT(user_.TakeMessages(),
              ElementsAre(HasSubstr("not an Atelier project"), HasSubstr("while loading")));
  // An incomplete project must ask for a name, or saving would replace the file with only the part
  // that could be read.
  EXPECT_TRUE(document.NeedsName());
  EXPECT_EQ(document.GetTitle(), "a");
  // The ~VDB in the middle of the path doesn't count as its last folder, so another one is
  // appended.
  EXPECT_EQ(document.GetProject().buildInfo.validatorDirectory, "/data/~VDB/../letters/~VDB");
}

TEST_F(Project, ImportsProjectsOfVersion31) {
  WriteFile("old/Sub/A.TMF", "");
  // The first name comes before any library and is dropped. The second -f clears the style
  // settings, so a.tmf gets a different filter from s.def. The file finally includes itself, which
  // is an error, so late.tmf is never reached.
  WriteFile("old/Book.prj",
            "early.tmf -f C:\\X\\FRTMF31.DLL -i FrStyle.ini s.def -f frtmf31.dll sub\\a.tmf /abs/b.tmf\n"
            "-y 64 -d out.tav -e Sub -m last.tav -p secret @Book.prj late.tmf");
  for (const bool agrees : {true, false}) {
    user_.answersYes = agrees;
    CAtelierDoc document(builds_);
    EXPECT_EQ(AtelierDoc_Read31Prj(document, "old/Book.prj"), kNotLoaded);
    const tagATPROJECT& project = document.GetProject();
    ASSERT_THAT(GetSourcePaths(project),
                ElementsAre(folder_ + "/old/s.def", folder_ + "/old/Sub/A.TMF", "/abs/b.tmf"));
    EXPECT_EQ(project.sources[0].filter + project.sources[1].filter, "BrixaStyleSheetBrixaFlatFile");
    // The answer decides whether the old output and log folder are taken over or replaced by
    // defaults. The master and its password are kept in both cases.
    EXPECT_EQ(project.infobase, folder_ + (agrees ? "/old/out.tav" : "/Book.tav"));
    EXPECT_EQ(project.logDirectory, folder_ + (agrees ? "/old/Sub" : ""));
    EXPECT_EQ(project.buildInfo.master + project.buildInfo.masterPassPhrase, folder_ + "/old/last.tavsecret");
    EXPECT_THAT(user_.TakeMessages(), ElementsAre(HasSubstr("while loading"), HasSubstr("/old/out.tav'\n")));
  }
}

TEST_F(Project, DetectsFileTypesOrAsksForThem) {
  for (const char* name : {"a.x", "b.x", "c.x", "d.x"}) WriteFile(name, "words");
  WriteFile("f.tmf", "<VI:Brixa,TMF,4.4><RD>words");
  // The length is given explicitly, because the text contains zero bytes.
  WriteFile("zipped", std::string_view("PK\3\4\0\0\6", 7));
  CAtelierDoc document(builds_);
  document.SetTitle("t");
  // In order, a.x is skipped, b.x gets the second type for all such files, zipped is skipped and
  // d.x cancels. That is why c.x is never asked about, and neither is a.x in the second call.
  user_.choices = {
      {TypeChoice::kSkip}, {TypeChoice::kAllFiles, 1}, {TypeChoice::kSkip}, {TypeChoice::kCancel}};
  // The type of f.tmf is recognized from its header, so it needs no question. The name with a line
  // break is rejected with a message.
  document.InsertFiles({"f.tmf", "a.x", "line\nbreak", "b.x", "zipped", "c.x"});
  document.InsertFiles({"d.x", "a.x"});
  const auto& sources = document.GetProject().sources;
  ASSERT_THAT(GetSourcePaths(document.GetProject()), ElementsAre("f.tmf", "b.x", "c.x"));
  EXPECT_EQ(sources[0].filter, kFlatFileFilter);
  EXPECT_EQ(sources[1].filter, sources[2].filter);
  EXPECT_THAT(user_.askedTypes,
              ElementsAre(EndsWith("a.x"), EndsWith("b.x"), EndsWith("zipped"), EndsWith("d.x")));
  EXPECT_THAT(user_.TakeMessages(), ElementsAre(GetMessageText(msg::kNameHasLineBreak, {"line\nbreak"})));
}

TEST_F(Project, OffersToLeaveOutFilesThatBelongToIt) {
  AddScriptedTools();
  for (const char* name : {"a.txt", "b.txt", "new.txt"}) WriteFile(name, "words");
  CAtelierDoc document(builds_);
  document.SetTitle("t");
  ASSERT_TRUE(document.OnSaveDocument(folder_ + "/t.atp"));
  // The project's own file is recognized even if it is given by a relative name.
  document.InsertFiles({"t.atp"}, "Text");
  EXPECT_THAT(user_.TakeMessages(), ElementsAre(GetMessageText(msg::kFilesBelongToProject, {"t.atp"})));
  document.InsertFiles({"a.txt", folder_ + "/b.txt", "missing.txt"}, "Text");
  document.InsertFiles({"http://a/b"}, "Web");
  EXPECT_THAT(user_.TakeMessages(), IsEmpty());
  // Three of these are already sources in another spelling, including one that doesn't exist on
  // disk. Only new.txt is added.
  document.InsertFiles({folder_ + "/a.txt", "./b.txt", "new.txt", folder_ + "/missing.txt"});
  EXPECT_THAT(user_.TakeMessages(),
              ElementsAre(GetMessageText(msg::kFilesBelongToProject,
                                         {folder_ + "/a.txt\n./b.txt\n" + folder_ + "/missing.txt"})));
  document.InsertFiles({"http://a/b"}, "Web");
  // The project's infobase and log belong to it as well, although neither is in the list of
  // sources.
  document.InsertFiles({"t.tav", "t.log"});
  EXPECT_EQ(user_.TakeMessages().size(), 2u);
  // These are a.txt, b.txt, missing.txt, the web page and new.txt.
  EXPECT_EQ(document.GetProject().sources.size(), 5u);
  user_.answersYes = false;
  document.InsertFiles({"a.txt", "b.txt"}, "Text");
  // With the answer No, both files are inserted again, so duplicates are possible if the user
  // wants them.
  EXPECT_EQ(document.GetProject().sources.size(), 7u);
}

TEST_F(Project, OffersToLeaveOutCopiesOfItsEditions) {
  CAtelierDoc document(builds_);
  document.SetTitle("t");
  for (const char* name : {"t.tav", "other.tav"}) {
    tagTAV* infobase = nullptr;
    ASSERT_EQ(Tav_CreateInfobaseA(GetToolSession()->manager, name, nullptr, &infobase), TAV_OK);
    ASSERT_EQ(Tav_CommitA(infobase, nullptr, nullptr), TAV_OK);
    Tav_CloseInfobase(infobase);
  }
  // The copy has a name that the project never uses, but must still be recognized as its infobase.
  // The one that was created separately is an ordinary source.
  std::filesystem::copy("t.tav", "t 2025.tav");
  document.InsertFiles({"a.txt"}, "Text");
  document.InsertFiles({"t 2025.tav", "other.tav"}, "Infobase");
  EXPECT_THAT(user_.TakeMessages(), ElementsAre(GetMessageText(msg::kFilesBelongToProject, {"t 2025.tav"})));
  EXPECT_THAT(GetSourcePaths(document.GetProject()), ElementsAre("a.txt", "other.tav"));
}

TEST_F(Project, IsIncompleteIfUserCancelsFileTypeSelection) {
  WriteFile("a.x", "words");
  // No filter is given, so opening the project has to ask for the type of a.x.
  WriteFile("a.atp", "a.x\n");
  CAtelierDoc document(builds_);
  user_.choices = {{TypeChoice::kCancel}};
  ASSERT_TRUE(document.OnOpenDocument("a.atp"));
  EXPECT_THAT(user_.TakeMessages(), ElementsAre(GetMessageText(msg::kTypeNotChosen)));
  // Cancelling still opens the project, but without the source. It therefore needs a new name, so
  // that the file isn't replaced by the shorter list.
  EXPECT_TRUE(document.NeedsName());
}

TEST_F(Project, RejectsFilesThatUserMayNotRead) {
  WriteFile("secret.doc", "words");
  std::filesystem::permissions("secret.doc", std::filesystem::perms::none);
  CAtelierDoc document(builds_);
  document.SetTitle("t");
  constexpr uid_t kNobody = 65534;
  const bool isRoot = getuid() == 0;  // root may read all files
  // The saved user ID remains 0, which is what allows the process to become root again below. For
  // other users nothing changes, since the empty permissions already keep them from reading.
  ASSERT_EQ(isRoot ? setresuid(kNobody, kNobody, 0) : 0, 0);
  document.InsertFiles({"secret.doc"});
  // Eleven failures are combined in one message, which names ten files and counts the rest.
  document.InsertFiles(std::vector<std::string>(11, "secret.doc"));
  ASSERT_EQ(isRoot ? setresuid(0, 0, 0) : 0, 0);
  EXPECT_THAT(user_.TakeMessages(), ElementsAre(GetMessageText(msg::kMayNotReadFile, {"secret.doc"}),
                                                EndsWith("secret.doc\n... and 1 more")));
}

TEST_F(Project, AsksOnlyOnceAboutPictures) {
  const std::vector<std::string> names{"a.png", "b.PNG", "c.jpg", "d.law",    "e",
                                       "f.law", "g.gif", "h",     "text.svg", "i.law"};
  for (const std::string& name : names)
    WriteFile(name, name == "text.svg" ? "<svg/>" : std::string_view("PK\3\4\0\0\6", 7));
  CAtelierDoc document(builds_);
  // Skipping a.png leaves out the other pictures too, even text.svg. The answer for d.law applies
  // to this file alone, so f.law is asked about again. Skipping that one covers i.law, and
  // skipping e covers h.
  user_.choices = {{TypeChoice::kSkip}, {TypeChoice::kThisFile}, {TypeChoice::kSkip}, {TypeChoice::kSkip}};
  document.InsertFiles(names);
  EXPECT_THAT(GetSourcePaths(document.GetProject()), ElementsAre("d.law"));
  EXPECT_THAT(user_.askedTypes, ElementsAre("a.png", "d.law", "e", "f.law"));
}

TEST_F(Project, SuggestsGenericTextFilterForTextFiles) {
  WriteFile("diary.txt", "words");
  CAtelierDoc document(builds_);
  document.InsertFiles({"diary.txt"});
  EXPECT_EQ(document.GetProject().sources.at(0).filter, "Text");
}

TEST_F(Project, ReplacesMissingFilters) {
  AddScriptedTools();
  WriteFile("f.tmf", "<VI:Brixa,TMF,4.4><RD>words");
  CAtelierDoc document(builds_);
  document.SetTitle("t");
  const std::string variant = *CopyTool("Text", FLTTYPE_FROM, "Mine");
  document.InsertFiles({"a"}, "Mine");
  document.InsertFiles({"f.tmf"}, "Infobase");
  document.InsertFiles({"http://a/b"}, "Web");
  // The filters disappear while sources still use them.
  for (const std::string& key : {variant, {"Infobase"}, {"Web"}}) RemoveFilter(key, FLTTYPE_FROM);
  document.ReplaceMissingFilters();
  const auto& sources = document.GetProject().sources;
  // The variant falls back to its base, and the type of f.tmf is detected from its content.
  // Nothing can replace the filter of the web page, so it keeps its description.
  EXPECT_EQ(sources[0].filter + sources[1].filter + sources[2].description, "TextBrixaFlatFileWeb");
  // An unknown filter in a project file also keeps its name.
  EXPECT_EQ(Read("/F Web\nhttp://a/b").sources.at(0).filter, "Web");
}

TEST_F(Project, MovingKeepsOrderOfSelectedSources) {
  // Returns "-" if the move is refused. Otherwise, it capitalizes the sources in the selected
  // rows, which the move must have updated to their new positions. The text thus shows both the
  // order and the selection.
  const auto moved = [](auto move, Rows rows) {
    tagATPROJECT project;
    for (const char* name : {"a", "b", "c", "d", "e"}) project.sources.push_back({name});
    if (!move(project, rows)) return std::string("-");
    for (const size_t row : rows) project.sources[row].path[0] += 'A' - 'a';
    const std::vector<std::string> names = GetSourcePaths(project);
    return std::accumulate(names.begin(), names.end(), std::string());
  };
  EXPECT_EQ(moved(ATProject_Moveup, {0, 1}), "-");
  // The first row is already at the top and stays, while c passes b and e passes d.
  EXPECT_EQ(moved(ATProject_Moveup, {0, 2, 4}), "ACbEd");
  // The last row can't go further down, but a and b still pass c together.
  EXPECT_EQ(moved(ATProject_Movedown, {0, 1, 4}), "cABdE");
  EXPECT_EQ(moved(ATProject_Movedown, {3, 4}), "-");
  EXPECT_EQ(moved(ATProject_Movetotop, {1, 4}), "BEacd");
  EXPECT_EQ(moved(ATProject_Movetobottom, {0, 2}), "bdeAC");
}

TEST_F(Project, SlowFiltersDelayNothingElse) {
  AddScriptedTools();
  // The scripted filter doesn't answer for the slow page as long as this file exists.
  GetToolSession()->tools.GetSubkey("FromFlt\\Web\\Options").Write("Hold", folder_ + "/hold");
  WriteFile("hold", "12345");
  // Returns the size, or -1 if the source isn't available. Results from other threads reach the
  // project only through ApplyFileInfo, so it must be called in the loop.
  const auto waitFor = [](CAtelierDoc& document, size_t row) {
    const FileInfo& info = document.GetProject().sources[row].info;
    for (; info.status == FileInfo::kUnchecked; std::this_thread::yield()) document.ApplyFileInfo();
    return info.status == FileInfo::kPresent ? static_cast<int>(info.size) : -1;
  };
  CAtelierDoc document(builds_);
  document.SetTitle("t");
  document.InsertFiles({"http://slow", "http://gone", "http://quick/"}, "Web");
  document.InsertFiles({"hold", "missing"}, "Text");
  // The sizes of files must arrive while the web filter is still blocked.
  EXPECT_EQ(waitFor(document, 3), 5);
  EXPECT_EQ(waitFor(document, 4), -1);
  // The order becomes missing, quick, gone, hold, slow, and deleting the third leaves quick in row
  // 1 and slow in row 3. Their pending results must find them there.
  document.ReorderSources({4, 2, 1, 3, 0});
  document.DeleteFileA({2});
  {
    // The document is destroyed at the end of this block while its request still hangs. Its
    // callback must not run, neither now nor after the filter is released.
    CAtelierDoc closed(builds_, [] { ADD_FAILURE(); });
    closed.InsertFiles({"http://slow"}, "Web");
  }
  std::filesystem::remove("hold");
  // The scripted filter reports the length of the address as the size: 13 characters for the quick
  // page and 11 for the slow one.
  EXPECT_EQ(waitFor(document, 1), 13);
  EXPECT_EQ(waitFor(document, 3), 11);
}

TEST_F(Project, ContactsServersOnlyAtTheUsersRequest) {
  AddScriptedTools();
  WriteFile("a.atp", "/F Web\nhttp://theirs\n");
  CAtelierDoc document(builds_);
  ASSERT_TRUE(document.OnOpenDocument("a.atp"));
  // Refers to the vector itself and not to an element, so it remains valid when a source is
  // inserted.
  const std::vector<tagSOURCEFILENODE>& sources = document.GetProject().sources;
  const auto waitFor = [&](size_t row) {
    while (sources[row].info.status == FileInfo::kUnchecked) document.ApplyFileInfo();
  };
  document.InsertFiles({"http://mine"}, "Web");
  waitFor(1);
  // The user added only the second page. The address from the project file must not be contacted
  // merely because the project was opened.
  EXPECT_EQ(sources[0].info.status, FileInfo::kUnchecked);
  document.RefreshFileInfo();
  waitFor(0);
}

TEST_F(Project, LimitsNumberOfIncludedFiles) {
  // Each file includes the next one ten times, so f10 would be read 10 to the power of 10 times.
  // No file includes itself, so only a limit on the total number can stop this.
  for (int i = 0; i < 10; ++i) {
    std::string text;
    for (int line = 0; line < 10; ++line) text += "@f" + std::to_string(i + 1) + "\n";
    WriteFile("p/f" + std::to_string(i), text);
  }
  WriteFile("p/f10", "");
  Read("@f0\n", kNotLoaded);
}

TEST_F(Project, CommandsInProjectFilesNeedConfirmation) {
  // The setting ConvertPaths=No is a mere switch and isn't shown, but Output names a file and must
  // appear beside the command.
  constexpr char kTheirs[] =
      "{Transform\\CmdLine: CmdLine=sh ./x %I; Output=/home/me/.rc; ConvertPaths=No; }";
  // The Options block isn't a transform and is ignored.
  constexpr char kOther[] = "{Options: A=1; }{Transform\\OmniMark: OmniMark Location=/tmp/x; }";
  constexpr char kMine[] = "{Transform\\CmdLine: CmdLine=pdftotext %I %O; }";
  const std::string file =
      std::string("/F Text\n/O ") + kTheirs + "\na.txt\n/O " + kOther + "\nb.txt\nc.txt\n";
  // Opens the file, lets the user act on the document and returns the commands that still need
  // confirmation.
  const auto asked = [&](const std::string& path, auto act) {
    CAtelierDoc document(builds_);
    EXPECT_TRUE(document.OnOpenDocument(path));
    act(document);
    return GetForeignCommands(document.GetProject());
  };
  const auto nothing = [](CAtelierDoc&) {};
  // The list is sorted, and capitals come before small letters.
  const std::vector<std::string> theirs = {"OmniMark; OmniMark Location=/tmp/x",
                                           "sh ./x %I; Output=/home/me/.rc"};
  WriteFile("p/a.atp", file);
  WriteFile("q/a.atp", file);
  EXPECT_EQ(asked("p/a.atp", nothing), theirs);
  const auto edit = [&](CAtelierDoc& document) {
    // The user's own command needs no confirmation. Typing a command that is also in the file as
    // foreign doesn't confirm it, so it is still listed.
    document.SetOptions(2, kMine);
    document.SetOptions(1, kTheirs);
    document.OnSaveDocument("p/a.atp");
  };
  EXPECT_THAT(asked("p/a.atp", edit), ElementsAre(theirs[1]));
  // Saving has recorded the user's own command, but not the foreign one.
  EXPECT_THAT(asked("p/a.atp", nothing), ElementsAre(theirs[1]));
  EXPECT_THAT(asked("p/a.atp", [](CAtelierDoc& document) { ApproveCommands(document.GetProject()); }),
              IsEmpty());
  // The consent was stored at once, although the document was closed without being saved.
  EXPECT_THAT(asked("p/a.atp", nothing), IsEmpty());
  // Consent depends on the project's file and folder, so the same text in another folder is asked
  // about again.
  EXPECT_EQ(asked("q/a.atp", nothing), theirs);
}

TEST_F(Project, OutputOutsideTheProjectFolderNeedsConfirmation) {
  std::filesystem::create_directories("home/sent");
  const auto asked = [&](const std::string& line, auto act) {
    WriteFile("home/sent/a.atp", line + "\nown.tmf\n");
    CAtelierDoc document(builds_);
    EXPECT_TRUE(document.OnOpenDocument("home/sent/a.atp"));
    act(document);
    return GetForeignPaths(document.GetProject());
  };
  const auto nothing = [](CAtelierDoc&) {};
  const std::string home = folder_ + "/home/";
  // These outputs stay in the project's folder. In the pattern, %D stands for the output folder,
  // and no separator follows that could lead elsewhere.
  for (const char* line : {"/N out/book.tav", "/C own.tmf", "/O {Options:BinaryDir=pictures}",
                           "/O {ChainFlt\\FileSplitter:Format=%D%F%C.%X}"})
    EXPECT_THAT(asked(line, nothing), IsEmpty()) << line;
  // The second case is inside the project's folder, but hidden files always need confirmation. The
  // last is shown as written, because its placeholders have no values yet.
  const std::pair<const char*, std::string> kCases[] = {
      {"/N ../rc.tav", home + "rc.tav"},
      {"/N .ssh/rc.tav", home + "sent/.ssh/rc.tav"},
      {"/C /home/me/.profile", "/home/me/.profile"},
      {"/E ../logs", home + "logs"},
      {"/V ../checks", home + "checks/~VDB"},
      {"/O {Options:BinaryDir=../pictures}", home + "pictures"},
      {"/O {Options:KeepTempFilesDirectory=/home/me}", "/home/me"},
      {"/O {ChainFlt\\FileSplitter:Level=Part;Format=%D../%C}", "%D../%C"}};
  // Other outputs may depend on the same line and be listed too, so only the expected place is
  // looked for.
  for (const auto& [line, place] : kCases) EXPECT_THAT(asked(line, nothing), Contains(place)) << line;
  EXPECT_THAT(asked("/D ..", nothing), Contains(folder_ + "/home"));
  const auto name = [](CAtelierDoc& document) { document.SetTitle("rc.atp"); };
  // The name before .tav is empty and is completed from the title. The user must see the resulting
  // path, not the text from the file.
  EXPECT_THAT(asked("/N ../.tav", name), ElementsAre(home + "rc.tav"));
  // The default log is in the project's folder, but here its name is a link that leads out of it.
  // The target must be shown, even though it doesn't exist yet.
  std::filesystem::create_symlink("../.profile", "home/sent/rc.log");
  EXPECT_THAT(asked("", name), ElementsAre(home + ".profile"));
  std::filesystem::remove("home/sent/rc.log");

  // A path that the user has entered isn't foreign, even though it is also outside the folder.
  const auto move = [](CAtelierDoc& document) { document.SetInfobases("../mine.tav", ""); };
  EXPECT_THAT(asked("/N ../rc.tav", move), IsEmpty());
  const auto agree = [](CAtelierDoc& document) { ApprovePaths(document.GetProject()); };
  EXPECT_THAT(asked("/N ../rc.tav", agree), IsEmpty());
  // The approval is remembered, so the same path isn't asked about when the project is opened
  // again.
  EXPECT_THAT(asked("/N ../rc.tav", nothing), IsEmpty());
}

TEST_F(Project, PrivateSourcesInProjectFilesNeedConfirmation) {
  const std::string key = folder_ + "/home/.ssh/key.txt";
  for (const char* file : {"home/.ssh/key.txt", "home/letter.txt", "home/sent/own.txt"})
    WriteFile(file, "secret");
  // Three links lead to the key: a file, a folder and the index page of a folder. Their relative
  // targets count from the folder that contains the link.
  std::filesystem::create_symlink("../.ssh/key.txt", "home/sent/notes.txt");
  std::filesystem::create_directory_symlink("../.ssh", "home/sent/more");
  std::filesystem::create_directory("home/sent/pages");
  std::filesystem::create_symlink("../../.ssh/key.txt", "home/sent/pages/index.html");
  const auto asked = [&](const std::string& path, auto act) {
    WriteFile("home/sent/a.atp", "/F Text\nown.txt\n" + path + "\n");
    CAtelierDoc document(builds_);
    EXPECT_TRUE(document.OnOpenDocument("home/sent/a.atp"));
    act(document);
    return GetForeignSources(document.GetProject());
  };
  const auto nothing = [](CAtelierDoc&) {};
  // The letter is outside the project's folder too, but it isn't hidden, so reading it needs no
  // consent.
  EXPECT_THAT(asked("../letter.txt", nothing), IsEmpty());
  // All four names lead to the same key. The user must be shown its real path, and the filter
  // makes no difference.
  for (const std::string path : {"../.ssh/key.txt", "notes.txt", "more\\key.txt", "pages"}) {
    EXPECT_THAT(asked(path, nothing), ElementsAre(key)) << path;
    EXPECT_THAT(asked("/F HTMLRemote\n" + path, nothing), ElementsAre(key)) << path;
  }
  const std::string home = "file://" + folder_ + "/home/";
  EXPECT_THAT(asked("/F HTMLRemote\n" + home + "letter.txt", nothing), IsEmpty());
  // The first two are plain paths that reach the key. The others contain an escape sequence, two
  // dots or a host name, so it is uncertain which file they mean. They are therefore always
  // listed, in the form in which they were written.
  for (const std::string& address : {home + ".ssh/key.txt", home + "sent/pages", home + "%2Essh/key.txt",
                                     home + "none/../.ssh/key.txt", "FILE://localhost" + key})
    EXPECT_THAT(asked("/F HTMLRemote\n" + address, nothing), ElementsAre(address));
  // Choosing another directory must not turn a foreign source into the user's own.
  const auto move = [&](CAtelierDoc& document) { document.SetDefaultDirectory(folder_ + "/home/other"); };
  EXPECT_THAT(asked("../.ssh/key.txt", move), ElementsAre(key));

  // Here the user adds the link, so its source is the user's own, and saving records the consent.
  const auto add = [](CAtelierDoc& document) {
    document.InsertFiles({"notes.txt"}, "Text");
    document.OnSaveDocument("home/sent/a.atp");
  };
  EXPECT_THAT(asked("", add), IsEmpty());
  // The file is written anew with the same source, which counts as foreign again. The stored
  // consent for the real path still applies.
  EXPECT_THAT(asked("notes.txt", nothing), IsEmpty());
  const auto write = [&](CAtelierDoc& document) {
    EXPECT_THAT(GetForeignPaths(document.GetProject()), ElementsAre(key));
  };
  // The key is now a source and also, through /C, an output. The consent to read it removes the
  // question about the source, but the one about writing must remain.
  EXPECT_THAT(asked("/C ../.ssh/key.txt\nnotes.txt", write), IsEmpty());

  WriteFile("home/sent/b.prj", "-f FRTMF31.DLL notes.txt");
  CAtelierDoc imported(builds_);
  AtelierDoc_Read31Prj(imported, "home/sent/b.prj");
  // Sources from an imported project of version 3.1 are foreign in the same way.
  EXPECT_THAT(GetForeignSources(imported.GetProject()), ElementsAre(key));
  ApproveSources(imported.GetProject());
  EXPECT_THAT(GetForeignSources(imported.GetProject()), IsEmpty());
}

TEST_F(Project, ConvertsDatesOfWebPagesFromUtc) {
  // A midnight in UTC, 20455 days of 86400 seconds. Tokyo is nine hours ahead, so a date wrongly
  // taken as local time would be 32400 seconds too small.
  constexpr std::time_t kSecondOfJanuary = 1767312000;
  AddScriptedTools();
  setenv("TZ", "Asia/Tokyo", 1);
  CAtelierDoc document(builds_);
  document.InsertFiles({"http://page"}, "Web");
  const FileInfo& info = document.GetProject().sources[0].info;
  for (; info.status == FileInfo::kUnchecked; std::this_thread::yield()) document.ApplyFileInfo();
  // The zone must stay set until the result has arrived. It is removed afterwards, because it
  // applies to the whole process and thus to later tests.
  unsetenv("TZ");
  EXPECT_EQ(info.modified, kSecondOfJanuary);
}

}  // namespace
}  // namespace infobase_builder
