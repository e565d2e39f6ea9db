#include "manager/engine_routing/infobase_filename.h"

#include <filesystem>
#include <fstream>

#include "common/exception.h"
#include "common/registry_options.h"
#include "platform/test_folder.h"
#include "platform/user_and_machine_settings.h"

namespace engine_routing {
namespace {

class FilenameTest : public platform::TestFolder {
 protected:
  static void Write(const std::string& path, const std::string& text = "") {
    std::filesystem::create_directories(std::filesystem::absolute(path).parent_path());
    std::ofstream(path) << text;
  }
  static void Set(const std::string& kind, const std::string& name, const std::string& text) {
    ASSERT_TRUE(common::WriteOption(common::kUserRoot, "Software\\Brixa\\4\\Server\\" + kind, name, text));
  }

  // Returns the file that was found. If there is none, returns the name followed by "?", or the error
  // message.
  static std::string Find(const std::string& name, uint32_t skip = 0) {
    CInfobaseFilename filename;
    try {
      const bool isFound = filename.Construct(name, {"used", "later"}, skip);
      return filename.GetFileName() + (isFound ? "" : "?");
    } catch (const common::CException& failure) {
      return failure.GetText().substr(0, failure.GetText().find('\n'));
    }
  }
};

TEST_F(FilenameTest, FindsFilesForNames) {
  Write("here.tav");
  Write("folder.tav/inside");  // a folder is not an infobase
  Write("used/full.tav"), Write("later/full.tav"), Write("listed/full.tav");
  Write("used/sub/deep.tav");
  Write("used/both.tav"), Write("later/both.TVL", "; a link\r\n[UIL]\r\n\r\n  <.//>/far/Both.tav \r\nrest");
  Write("used/shadowed.tav"), Write("later/shadowed.sdw");
  Write("used/CASE.TAV");
  Write("listed/more.tav");
  // These files list further folders to search, as relative or absolute paths. The second file is only found
  // because the first one lists its folder.
  Write("later/TavPath.sup", "near, \\near2;" + folder_ + "/away\n");
  Write("later/near2/b.tav"), Write("away/c.tav");
  Write("away/tavpath.sup", "next"), Write("away/next/d.tav");
  Write("used/tavname.sup",
        "[Other]\nlaw=no\n[infobase directory]\nLAW = books/law.tav, The law\nnothing=,\n"
        "[Master Infobase Directory]\nold=/old/old.tav\n");
  Write("used/pname.ini", "[Infobase Directory]\nlaw=later.tav\nsecond=2.tav\n");
  Write("alias.tvl", "[uil]\n<>rel.tav"), Write("far.tvl", "[UIL]\n<srv//>x.tav"),
      Write("bad.tvl", "[UIL]\n \n");
  Write("absolute.tav");
  Set("TavPath", "A", "nowhere;listed");
  Set("TavName", "known", "/known/file.tav");
  Write(platform::GetSettingsFolder(platform::SettingsRoot::kUser) + "/Brevio.INI",
        "[Infobase Directory]\nGlobal Name Database=global.ini\nLocal Name Database=\"" + folder_ +
            "/l.ini\"\n");
  Write("l.ini", "[Infobase Directory]\nshared=local.tav\n");
  Write("global.ini", "[Infobase Directory]\nshared=global.tav\nwide=wide.tav");

  const struct {
    const char* name;
    uint32_t skip;
    std::string found;
  } kCases[] = {
      {"here.tav", 0, "here.tav"},
      {"<.//>here.tav", 0, "here.tav"},
      {"here.tav", 1, "here.tav?"},
      {"folder.tav", 0, "folder.tav?"},
      {"", 0, "?"},
      {"full.tav", 0, "used/full.tav"},
      {"full.tav", 1, "later/full.tav"},
      {"full.tav", 2, "listed/full.tav"},
      {"full.tav", 3, "full.tav?"},
      {"full", 0, "used/full.tav"},
      {"sub/deep", 0, "used/sub/deep.tav"},
      {"both", 0, "/far/Both.tav"},
      {"shadowed", 0, "later/shadowed.sdw"},
      {"case.tav", 0, "used/CASE.TAV"},
      {"more", 0, "listed/more.tav"},
      {"b", 0, "later/near2/b.tav"},
      {"c", 0, folder_ + "/away/c.tav"},
      {"d", 0, folder_ + "/away/next/d.tav"},
      {"known", 0, "/known/file.tav"},
      {"law", 0, "used/books/law.tav"},
      {"law", 1, "used/later.tav"},
      {"nothing", 0, "nothing?"},
      {"old", 0, "/old/old.tav"},
      {"second", 0, "used/2.tav"},
      {"shared", 0, folder_ + "/local.tav"},
      {"shared", 1, "global.tav"},
      {"wide", 0, "wide.tav"},
      {"alias.tvl", 0, "rel.tav"},
      {"far.tvl", 0, "Communication drivers cannot find 'srv'."},
      {"bad.tvl", 0, "Link file 'bad.tvl' is not in the correct format.  Missing [UIL] section."},
      {"gone.tvl", 0, "'gone.tvl' could not be opened."},
  };
  for (const auto& [name, skip, found] : kCases) {
    EXPECT_EQ(Find(name, skip), found) << name << ", " << skip << " left out";
  }
  // If the name is a full path, only that folder is searched, and no extension is added.
  EXPECT_EQ(Find(folder_ + "/absolute.tav"), folder_ + "/absolute.tav");
  EXPECT_EQ(Find(folder_ + "/Absolute.TAV"), folder_ + "/absolute.tav");
  EXPECT_EQ(Find(folder_ + "/absolute"), folder_ + "/absolute?");
}

}  // namespace
}  // namespace engine_routing
