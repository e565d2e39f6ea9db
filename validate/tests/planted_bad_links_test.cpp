// Validates random documents in which some links are bad on purpose.
#include <algorithm>
#include <random>

#include "fixture.h"
#include "platform/code_page.h"

namespace validate {
namespace {

// Builds three source texts from one seed and records what the validator should find in them, so
// the tests compare results with these members instead of parsing the texts again. With hasFaults,
// Link draws one more random number, so the same seed gives different texts with and without
// faults.
struct Book {
  Book(uint32_t seed, bool hasFaults) : random(seed), hasFaults(hasFaults) {
    files[0] = "<DI:\"book.def\">";
    for (int record = 0; record < kRecords; ++record) {
      // Integer division puts 20 consecutive records in each file: record 25 goes to 25 * 3 / 60 =
      // 1. Links choose from all 60 records, so a jump can also lead into another file.
      std::string& text = files[record * std::size(files) / kRecords];
      text += "\n<RD" + std::string(record % 10 ? "" : ":Chapter") + "><GR:All><JD:\"" +
              AnyCase(Place(record)) + "\">";
      text += "<FD:Year>" + Word() + "</FD:Year>" + Link();
      if (Pick(3) == 0) text += "<PW>" + Word() + Link() + "<LT>" + Word() + "<EL>";
      if (Pick(3) == 0) text += "<NT>" + Link() + "</NT>";
      if (Pick(4) == 0) text += "<HR><TA:2,50%,50%><RO><CE>" + Link() + "<CE>" + Link() + "</TA>";
      text += Word();
    }
  }

  int Pick(int count) { return static_cast<int>(random() % count); }
  static std::string Place(int number) { return "\xC4pfel " + std::to_string(number); }
  // Destinations and jumps choose their case separately, so a good jump is found only if names are
  // compared without regard to case.
  std::string AnyCase(const std::string& name) {
    return Pick(2) ? platform::ToUpper(name) : platform::ToLower(name);
  }
  std::string Word(bool isDropped = false) {
    // Both sets together count the words so far, so each word is new: w0x, w1x and so on. The
    // closing x keeps a search for w1x from matching inside w12x.
    const std::string word = "w" + std::to_string(words.size() + linkWords.size()) + "x";
    (isDropped ? linkWords : words).insert(word);
    return word + " ";
  }
  std::string Link() {
    const bool isBad = hasFaults && Pick(4) == 0;
    const std::string number = std::to_string(Pick(kRecords));
    const int kind = Pick(3);
    std::string target = kind == 0 ? AnyCase(Place(std::stoi(number)))
                         : Pick(2) ? "[Group all]"
                                   : "[Field Year: w*]";
    // Such targets can't exist: Apfel begins with a plain A, unlike the destinations, and the only
    // group is All.
    if (isBad) target = kind == 0 ? "Apfel " + number : "[Group None" + number + "]";
    // The set holds a repeated target once, as the report lists it, while badLinks counts each
    // link, as dropping does.
    if (isBad) bad[kind].insert(target), ++badLinks;
    return std::string("<") +
           (kind == 0   ? "JL"
            : kind == 1 ? "QL"
                        : "EN") +
           ":,\"" + target + "\">" + Word(isBad) + "<EL>";
  }

  static constexpr int kRecords = 60;
  std::mt19937 random;
  bool hasFaults;
  std::string files[3];
  std::set<std::string> bad[3];  // targets of the bad jump links, query links and end notes
  std::set<std::string> words, linkWords;
  size_t badLinks = 0;
};

class PlantedTest : public ValidateTest, public testing::WithParamInterface<uint32_t> {
 protected:
  void Write(const Book& book) {
    WriteTestFile("book.def", "<LN:Chapter><LE:Chapter;BD+><FE:Year,TX>");
    for (size_t i = 0; i < files_.size(); ++i) WriteTestFile(files_[i], book.files[i]);
  }
  // The seeds 1 and 2 give DoCounts=0 and DoCounts=1, so the same findings are expected with and
  // without counting.
  std::string Counts() const { return GetParam() % 2 ? "DoCounts=0;" : "DoCounts=1;"; }

  const std::vector<const char*> files_ = {"a.tmf", "b.tmf", "c.tmf"};
};

TEST_P(PlantedTest, FindsExactlyThePlantedBadLinks) {
  const Book book(GetParam(), true);
  Write(book);
  ASSERT_EQ(Validate("ValToVDB", Counts() + "OutputBadLinkFile=1", files_), TFERR_STEP_TEST);

  Lines findings;
  std::string toFix;
  for (int kind = 0; kind < 3; ++kind) {
    toFix += std::string("\r\n[") + (kind == 0 ? "Jump" : kind == 1 ? "Query" : "End Note") + " Links]\r\n";
    // The byte order of the set is also the order expected in the report and in VDB.FIX. [Group
    // None10] comes before [Group None1], because 0 sorts before the bracket.
    for (const std::string& name : book.bad[kind]) {
      findings.push_back(name + (kind == 0 ? ": 2412" : ": 2422"));
      toFix += '"' + name + "\"\r\n";
    }
  }
  findings.push_back("Warnings: 1912");
  EXPECT_EQ(GetFindings(), findings);
  EXPECT_EQ(Get(GetDirectoryPath("VDB.FIX")), toFix);

  // Both infobases must be created before the next loop, because its validations clear the names
  // that were saved for these sources.
  for (const bool dropsText : {false, true}) {
    ASSERT_EQ(Create(dropsText ? "CreateDropLinks::DropLinkText" : "CreateDropLinks", files_,
                     dropsText ? "short.tav" : "whole.tav"),
              0)
        << GetLog();
    EXPECT_EQ(std::ranges::count_if(log_, [](const auto& line) { return line.second.ends_with("dropped."); }),
              book.badLinks);
    EXPECT_THAT(TakeProblems(), IsEmpty());
  }
  for (const std::string infobase : {"whole.tav", "short.tav"}) {
    EXPECT_EQ(Validate("ValTavToVDB", Counts(), {infobase.c_str()}), 0)
        << testing::PrintToString(GetFindings());
    ASSERT_EQ(RunStep("Extract", nullptr, {{infobase.c_str(), nullptr}}, {{"out.cod"}}), 0);
    const std::string text = Get("out.cod");
    for (const std::string& word : book.words) EXPECT_NE(text.find(word), text.npos) << word;
    for (const std::string& word : book.linkWords)
      EXPECT_EQ(text.find(word) != text.npos, infobase == "whole.tav");
  }
}

// VDB.FIX must not appear here even though OutputBadLinkFile=1 asks for it, since there is no bad
// link to write.
TEST_P(PlantedTest, ReportsNoErrorsInCorrectDocuments) {
  Write(Book(GetParam(), false));
  EXPECT_EQ(Validate("ValToVDB", Counts() + "OutputBadLinkFile=1", files_), 0);
  EXPECT_THAT(GetFindings(), IsEmpty());
  EXPECT_FALSE(std::filesystem::exists(GetDirectoryPath("VDB.FIX")));
}

INSTANTIATE_TEST_SUITE_P(Seeds, PlantedTest, testing::Values(1, 2));

}  // namespace
}  // namespace validate
