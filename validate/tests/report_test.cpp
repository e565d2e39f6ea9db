// Tests the complete text of the report.
#include "fixture.h"
#include "query/conversion/query_translation_dispatcher.h"

namespace validate {
namespace {

// Writes one small document that gives most sections of the report an entry. Its three errors are
// the undefined style Greek, the jump to Tulips and the infobase gone.tav, which doesn't exist.
// Its warnings come from the empty note, the field Planted, which is never applied, and the
// undefined style of Normal Level.
class ReportTest : public ValidateTest {
 protected:
  ReportTest() {
    WriteTestFile("garden.def", "<LN:Chapter><LE:Chapter;BD+><ST:Latin,CS;IT+><FE:Planted,DT>");
    WriteTestFile("garden.tmf",
                  "<DI:\"garden.def\"><TT:\"My garden\"><HE>Page <GP></HE>\n"
                  "<RD:Chapter><JD:Roses><BK:Start>Roses\n"
                  "<RD><GR:Old>The <CS:Latin>Rosa</CS><TB><CS:Greek>rhodon</CS><NT></NT>\n"
                  "<RD><JL:,roses>a<EL><JL:,Tulips>b<EL><QL:,\"[Group Old]\">c<EL><PW>d<LT>e<EL>"
                  "<WW:,\"http://a\">f<EL><JL:,Far,\"gone.tav\">g<EL>\n"
                  "<RD>");
  }
};

TEST_F(ReportTest, WritesCompleteReport) {
  // OLE=0 turns off a section that exists, while Unknown=0 names none and causes notice 4010. Two
  // errors from the internal check and one from the external check make the 3 in message 1912, and
  // the step fails.
  EXPECT_EQ(Validate("ValToVDB", "[CustomizeRpt]OLE=0;Unknown=0", {"garden.tmf"}), TFERR_STEP_TEST);
  // These lines aren't part of the expected text, so they must be removed before the comparison.
  std::erase_if(log_, [](const auto& line) {
    return line.first == FLTLOG_SOURCE || line.second.starts_with("Notice TavFlt:");
  });
  // The whole text is compared, so a change to the report's wording, order or counts must be
  // repeated here. Position (3, 69) is the end of the empty note in the third line of garden.tmf.
  // The link to roses is listed as Roses, in the spelling of its destination.
  EXPECT_EQ(GetLog(), R"(Validator Report
Legend
Report Options
Try External Links
The Following Sections or Items Have Been Disabled
OLE Objects
Notice Validator:4010 Item or Section 'Unknown' not found
Syntax Checking
Warning Validator:3107 (3, 69) Note or Popup is empty.
Internal Checking
My garden
Record and Text Count
 Description
 4 Total Records
 1 Empty Records
 31 Characters of Text
 0 Line Breaks  (Carriage Return)
 0 Paragraph Breaks (Hard Return)
 0 Page Breaks
 1 Tabs
 1 Marginal Note
 0 FlatFile Comment
Styles, Levels, and Fields
Character Styles
 Applied Name
 1 Greek
Error Validator:2405 Character Style was not defined
(Rec 2)
 1 Latin
Link Styles
 Applied Name
 3 Jump
 1 Popup
 1 Query
 1 Web
Paragraph Styles
 None Found
Record Levels
 Applied Name
 1 Chapter
 3 Normal Level
Warning Validator:3405 Normal Level style not defined, using defaults
Fields
 Applied Name
 1 Note
 0 Planted
Warning Validator:3112 Field was never applied
 1 Popup
Highlighter Pens
 None Found
Objects
Brixa Objects
 None Found
Infobase Resources
Header and Footer
 1 Header
 0 Footer
Infobase Information
 0 Abstract
 0 Author
 0 Default Query
 0 Remark (Comment)
 0 Subject
 1 Title
 0 Title Page
Query Templates
 None Found
Internal Links
Jump Links
 Links Destination Name
 1 Roses
 1 Tulips
Error Validator:2412 Jump Link to unknown Jump Destination
(Rec 3)
Popup Links
 Links Link Style
 1 Popup
Named Popup Links
 None Found
Query Links
 Links Query
 1 [Group Old]
End Note Links
 None Found
Program Links
Notice Validator:4030 No Validation is currently performed for this item.
 None Found
Data Links
Notice Validator:4030 No Validation is currently performed for this item.
 None Found
Command Links
Notice Validator:4030 No Validation is currently performed for this item.
 None Found
Web (URL) Links
 Links URL
 1 http://a
Bookmarks
 Name
 Start
Groups
 Applied Name
 1 Old
External Link Checking
gone.tav
Error Validator:2503 Unable to open 'gone.tav' for link checking.
(Rec 3)
External Jump Links
 Links Destination Name
 1 Far
Validator Report Summary
Syntax Checking
 0 Failures
 0 Errors
 1 Warnings
Internal Checking
 0 Failures
 2 Errors
 2 Warnings
External Link Checking
 0 Failures
 1 Errors
 0 Warnings
Failure Validator:1912 Validate Step failed because of 3 Errors, process should stop.
)");
}

// Sources are counted as they are passed, so one.tmf, given twice, and the empty file bring the
// number to 4. Records are numbered from 1 in each document. The document's name stands only
// before the first of its records, and one.tmf is named again when its second pass follows another
// document.
TEST_F(ReportTest, NamesDocumentsIfThereAreSeveral) {
  std::filesystem::create_directory("part");
  const std::string styled = "<CS:None>a</CS>";
  WriteTestFile("one.tmf", "<RD>" + styled + "<RD>" + styled);
  WriteTestFile("empty.tmf", "");
  WriteTestFile("part/gr\u00F6\u00DFe.tmf", "<RD><RD>" + styled + "<PS:None><PS:Other>a");
  EXPECT_EQ(Validate("ValToVDB", "Stop=0", {"one.tmf", "empty.tmf", "part/gr\u00F6\u00DFe.tmf", "one.tmf"}),
            0);
  // The literal is split after \xDF because the compiler would otherwise read the following e as
  // another hexadecimal digit.
  EXPECT_THAT(GetLog(), AllOf(HasSubstr("Internal Checking\n4 Sources\n"),
                              HasSubstr("\none.tmf (Rec 1), (Rec 2), part/gr\xF6\xDF"
                                        "e.tmf (Rec 2), one.tmf (Rec 1), (Rec 2)\n"),
                              HasSubstr("part/gr\u00F6\u00DFe.tmf\nWarning Validator:")));
}

// The definitions in two.def are read before the first record of two.tmf. Their warnings can
// therefore name the document but no record, not even the last one of one.tmf, which was read
// before.
TEST_F(ReportTest, ShowsNoRecordForDefinitionsBetweenRecords) {
  WriteTestFile("two.def", "<GR:Empty><ST:Idle,CS>");
  WriteTestFile("two.tmf", "<DI:\"two.def\"><RD>b");
  WriteTestFile("one.tmf", "<RD>a");
  const std::vector<const char*> sources = {"one.tmf", "two.tmf"};
  const auto namesRecords = HasSubstr("(Rec ");
  // Matches a count of 0, the line with warning 3112 and a line that holds only two.tmf. Since
  // [^\n]* can't pass the end of a line, the three lines must follow each other directly.
  const auto namesDocument = [](const std::string& name) {
    return testing::ContainsRegex(" 0 " + name + "\n[^\n]*3112[^\n]*\ntwo.tmf\n");
  };
  EXPECT_EQ(Validate("ValToVDB", "Stop=0", sources), 0);
  EXPECT_THAT(GetLog(), AllOf(namesDocument("Empty"), namesDocument("Idle"), Not(namesRecords)));
  ASSERT_EQ(Create("Create", sources, "out.tav"), 0);
  EXPECT_EQ(Validate("ValTavToVDB", "Stop=0", {"out.tav"}), 0);
  EXPECT_THAT(GetLog(), AllOf(HasSubstr(" 0 Empty\n"), HasSubstr(" 0 Idle\n"), Not(namesRecords)));
}

class ReportInfobaseTest : public ReportTest, public testing::WithParamInterface<uint32_t> {};

TEST_P(ReportInfobaseTest, LinksInSummaryFindTheirMessages) {
  // The language is passed when a session begins, so the fixture's session is replaced by one in
  // the language of the parameter.
  TavFlt_EndToolSession(tool_);
  ASSERT_EQ(TavFlt_BeginToolSession(manager_, nullptr, GetParam(), &tool_), 0);
  ASSERT_EQ(TavFlt_RegisterLogReportTavA(tool_, "report.tav"), 0);
  EXPECT_EQ(Validate("ValToVDB", "", {"garden.tmf"}), TFERR_STEP_TEST);
  ASSERT_EQ(TavFlt_RegisterLogCallBackA(
                tool_, [](void*, const char*, FLTLOGTYPE) {}, nullptr),
            0);
  ASSERT_EQ(RunStep("Extract", nullptr, {{"report.tav", nullptr}}, {{"out.cod"}}), 0);

  const std::string codes = Get("out.cod");
  // The name of the field stays Error in both languages, and only the text shown for it is
  // translated.
  EXPECT_THAT(codes, HasSubstr(GetParam() == 1031 ? "FIELD('Error') 'Fehler'" : "FIELD('Error') 'Error'"));
  EXPECT_THAT(codes, testing::ContainsRegex("3405.{1,50}Normal Level")) << "as the list above it";

  tagTAV* report = nullptr;
  const tagTAVOPENOPTIONSA reading{.size = sizeof reading};
  ASSERT_EQ(Tav_OpenInfobaseA(manager_, "report.tav", &reading, &report), 0);
  std::vector<uint32_t> hits;
  const std::string mark = "query='";
  // Each turn moves past the mark, cuts out the query up to the closing quote and searches on from
  // there, until find returns npos.
  for (size_t at = 0; (at = codes.find(mark, at)) != codes.npos;) {
    at += mark.size();
    std::string typed = codes.substr(at, codes.find('\'', at) - at);
    // The extracted text shows the umlaut as four characters: a backslash, an x and two digits.
    // They become the single byte \xFC before translation. The digits aren't looked at, so each
    // escape is taken for this letter.
    for (size_t umlaut; (umlaut = typed.find("\\x")) != typed.npos;) typed.replace(umlaut, 4, "\xFC");
    const char* description = "[include:[hitrecords]]";
    tagTAVPAGE* page = nullptr;
    tagTAVBINDER* binder = nullptr;
    tagTAVCOUNT count{.size = sizeof count};
    ASSERT_EQ(Tav_CreateBinderA(report, query::QueryTranslationDispatcher().Translate(typed).text.c_str(), 1,
                                &description, &page, &binder),
              0);
    Tav_GetCount(page, &count);
    hits.push_back(count.hits);
  }
  // The links in the summary find these records, including their headings: a syntax warning; two errors; some
  // warnings about names; an infobase that doesn't exist.
  EXPECT_THAT(hits, ElementsAre(3, 8, 7, 3));
}

// These are Windows language identifiers: 1033 is English (United States) and 1031 is German. The
// same hits are expected for both, so a translated report must still fit the queries of its links.
INSTANTIATE_TEST_SUITE_P(Languages, ReportInfobaseTest, testing::Values(1033, 1031));

}  // namespace
}  // namespace validate
