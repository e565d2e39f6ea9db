/*
 * Runs a publisher's project through its build steps with an external program and compares the
 * result in the reader with the sources. The first test builds, protects and confirms an infobase,
 * then opens it with the pass phrase and looks for the headings, sentences, links and tables of
 * the sources. The second one breaks a link and opens the report of the build as an infobase. Both
 * start from the project that the fixture has written.
 */
#include <utility>

#include "workflow_fixture.h"

namespace reader::test {
namespace {

using Producer = WorkflowTest;

TEST_F(Producer, BuildsProtectedInfobaseWithTheTextOfItsSources) {
  ASSERT_TRUE(BuildProject({"garden.atp", "--step", "ValToVDB"})) << Get("garden.log");
  ASSERT_TRUE(BuildProject({"garden.atp"})) << Get("garden.log");
  EXPECT_THAT(Get("garden.log"), HasSubstr("Errors: 0\r\nWarnings: 0"));
  ASSERT_TRUE(BuildProject({"garden.atp", "--step", "Optimize", kProtected})) << Get("garden.log");
  EXPECT_FALSE(BuildProject({"garden.atp", "--step", "Confirm"}));
  // Confirm fails until the project itself supplies the pass phrase. The project ends with a line
  // break, so the appended text forms a line of its own.
  WriteFile("garden.atp", Get("garden.atp") + "/P " + kPassPhrase);
  ASSERT_TRUE(BuildProject({"garden.atp", "--step", "Confirm"})) << Get("garden.log");
  EXPECT_TRUE(BuildProject({"garden.atp", "--step", "ValTavToVDB"})) << Get("garden.log");

  EnterPassPhrase();
  Start("garden.tav");
  EXPECT_EQ(Wnd_GetText(View()), "Garden");
  Contents_SetHeadingDepth(GetViewData().contents, 1);
  EXPECT_THAT(GetShownText(GetViewData().contents),
              testing::AllOf(HasSubstr("Pruning"), HasSubstr("Roses"), testing::Not(HasSubstr("Winter"))));
  Contents_SetHeadingDepth(GetViewData().contents, 9);
  EXPECT_THAT(GetShownText(GetViewData().contents),
              testing::MatchesRegex("Preface.*Orchard.*Trees.*Pruning.*Summer.*Winter.*Roses.*Care.*"));

  // The records must follow the order of the sources. `before` holds the previous record, so hits
  // in records 2, 4 and 5 are compared as 2 > 0, 4 > 2 and 5 > 4.
  uint32_t before = 0;
  for (const char* sentence :
       {"Gardens reward the patient", "Cut them while they sleep", "Thick branches wait for the frost",
        "Dog rose, Rosa", "your walnut shades my beds", "Ten sacks of compost are due",
        "Die Äpfel sind früh reif"}) {
    const uint32_t record = Find('"' + std::string(sentence) + '"');
    EXPECT_GT(record, std::exchange(before, record)) << sentence;
  }

  const std::pair<const char*, const char*> links[] = {{"Cut", "Winter"}, {"Back", "Roses"}};
  for (const auto& [label, target] : links) {
    const uint32_t record = Find(label);
    // One position further puts the click inside the label instead of at its edge.
    ClickAt(Text(), record, static_cast<uint32_t>(ReadStoredText(record).find(label)) + 1);
    EXPECT_THAT(GetTextAtCaret(), HasSubstr(target));
  }

  for (const char* cell : {"Quince", "June"}) {
    Find(cell);
    EXPECT_EQ(Document_GetTableCols(Text()), 2u) << cell;
  }
  // The record must contain an embedded object.
  EXPECT_THAT(document::DescribeRecord(ReadStoredRecord(Find("Drawing"))), HasSubstr("Drawing @"));
}

TEST_F(Producer, FindsBrokenLinkInTheReport) {
  WriteFile("preface.tmf", Get("preface.tmf") + "<JL:Jump,Nowhere>lost<EL>");
  EXPECT_FALSE(BuildProject({"garden.atp", "--step", "ValToVDB"}));
  // With a file name for the report, the same step succeeds although the link is still broken.
  ASSERT_TRUE(BuildProject({"garden.atp", "--step", "ValToVDB", "", "report.tav"})) << Get("garden.log");
  Start("report.tav");
  EXPECT_GT(GetHitCount("Nowhere"), 0u);
}

}  // namespace
}  // namespace reader::test
