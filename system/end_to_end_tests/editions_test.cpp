#include <cstdio>
#include <filesystem>

#include "common/test_message_matching.h"
#include "language/enu/strings.h"
#include "workflow_fixture.h"

namespace reader::test {
namespace {

namespace fs = std::filesystem;

struct Counts {
  int continued, all;
  friend bool operator==(const Counts&, const Counts&) = default;
};

class Editions : public WorkflowTest {
 protected:
  struct Source {
    const char *filter, *file;
  };
  static constexpr Source kSources[] = {
      {"BrixaFlatFile", "preface.tmf"},
      {"HTMLLocal", "pruning.html"},
      {"Word97", WORD_FIXTURES "garden.doc"},
      {"RTF", "letter.rtf"},
      {"WP5x", "bill.wp"},
      {"Text", "diary.txt"},
  };

  // Builds an edition. If `master` isn't empty, the edition is based on this infobase. Returns how many
  // records of the edition were recognized as records of the master.
  Counts Build(const std::string& name, const std::vector<Source>& sources, const std::string& master) {
    std::string project = "/T Garden\n/N " + name + ".tav\n";
    if (!master.empty()) project += "/M " + master + ".tav\n";
    for (const auto& [filter, file] : sources) project += "/F " + std::string(filter) + '\n' + file + '\n';
    WriteFile("edition.atp", project);
    const std::string log = name + ".log";
    fs::remove(log);
    EXPECT_TRUE(BuildProject({"edition.atp", "--step", "Create", master.empty() ? "" : "{Options:Master=1}"}))
        << Get(log);
    const std::string said = Get(log);
    const std::string message = common::ReadEnglishText("tavenu4", msg::kRecordsContinue);
    const size_t end = said.find(message.substr(message.rfind('!') + 1));
    Counts counts{};
    if (end != said.npos) {
      const size_t start = said.find_last_not_of("0123456789", said.rfind(" of ", end) - 1) + 1;
      sscanf(said.c_str() + start, "%d of %d", &counts.continued, &counts.all);
    }
    return counts;
  }
};

// Each source has its own levels, so adding or removing a source changes the depth of all other levels.
TEST_F(Editions, KeepRecordsWhenSourcesAreAddedOrRemoved) {
  WriteFile(
      "letter.rtf",
      R"({\rtf1\ansi{\stylesheet{\s1 heading 1;}}\pard\s1 Neighbours\par\pard\plain Your walnut shades my beds.\par})");
  for (const Source& source : kSources) {
    Build("one", {source}, "");
    const Counts whole = Build("same", {source}, "one");
    ASSERT_GT(whole.all, 0);
    ASSERT_EQ(whole.continued, whole.all);
    for (const Source& other : kSources) {
      if (source.file == other.file) continue;
      SCOPED_TRACE(std::string(source.file) + " and " + other.file);
      EXPECT_EQ(Build("both", {source, other}, "one").continued, whole.all);
      EXPECT_EQ(Build("less", {source}, "both"), whole);
    }
  }
}

}  // namespace
}  // namespace reader::test
