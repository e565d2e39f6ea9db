// Checks that the examples in docs/server_queries.md return the results that the document shows
#include <fstream>

#include "client_test.h"

namespace system_test {
namespace {

// Keeps empty pieces, so a text with n separators gives n + 1 pieces, and a text without one comes
// back whole. The separator must not be empty, since it would be found at 0 each time and the loop
// would not end.
std::vector<std::string> Split(std::string_view text, std::string_view separator) {
  std::vector<std::string> pieces;
  for (size_t end; (end = text.find(separator)) != text.npos; text.remove_prefix(end + separator.size()))
    pieces.emplace_back(text.substr(0, end));
  pieces.emplace_back(text);
  return pieces;
}

class ServerQueries : public ClientTest {
 protected:
  void SetUp() override {
    ClientTest::SetUp();
    tagTAVCREATEOPTIONSA options;
    TAV_INIT(options);
    options.flags = TAVCREATE_PHRASES | TAVCREATE_HEADINGS;
    ASSERT_TAV(Tav_CreateInfobaseA(session_, "garden.tav", &options, &garden_));
    tagTAVSTYLE style;
    tagTAVPARA para;
    tagTAVCHARA format;
    TAV_INIT(style), TAV_INIT(para), TAV_INIT(format);
    para.mask = format.mask = UINT32_MAX;
    tagTAVID chapter, year, yellow, old, mine, roses;
    ASSERT_TAV(Tav_AddLevelA(garden_, "Chapter", "Normal Level", &style, &para, &format, nullptr, &chapter));
    ASSERT_TAV(Tav_AddFieldA(garden_, "Year", 2, TAVFIELD_VALUE, &format, 0, nullptr, &year));
    ASSERT_TAV(Tav_AddHighlighterA(garden_, "Yellow", &format, nullptr, &yellow));
    ASSERT_TAV(Tav_AddGroupA(garden_, "Old", nullptr, &old));
    ASSERT_TAV(Tav_AddBookmarkA(garden_, "Mine", nullptr, &mine));
    ASSERT_TAV(Tav_AddDestinationA(garden_, "Roses", nullptr, &roses));
    const Token level{TXR_LEVEL_ID, ToAddress(&chapter)}, begin{TXR_CUSTOM_HEADING, 1},
        end{TXR_CUSTOM_HEADING, 0};
    // The token next parts two records, so the text below makes six: the heading Trees is 1, the
    // records about the ash are 2 and 3, the heading Flowers is 4, and those about the rose are 5
    // and 6. The answers in the document depend on these numbers, so a new record must not shift
    // them.
    const Token next{TXR_RECORD_BREAK}, inYear{TXR_FIELD, 1, ToAddress(&year)},
        outOfYear{TXR_FIELD, 0, ToAddress(&year)};
    // clang-format off
    Prepend(garden_, {
        level, begin, Text("Trees"), end, next,
        Text("An oak stands beside an ash."), {TXR_PARA_PROXIMITY}, Text(" Birds sing there."), next,
        {TXR_GROUP, ToAddress(&old), 1}, {TXR_BOOKMARK, ToAddress(&mine)}, Text("The ash is older than the oak: "),
        inYear, Text("1850"), outOfYear, next,
        level, begin, Text("Flowers"), end, next,
        {TXR_JUMPDEST, ToAddress(&roses)}, Text("A red "),
        {TXR_HIGHLIGHTER, 1, ToAddress(&yellow)}, Text("rose"), {TXR_HIGHLIGHTER, 0, ToAddress(&yellow)}, next,
        Text("A rose, planted "), inYear, Text("1990"), outOfYear, Text(", is red")});
    // clang-format on
    ASSERT_TAV(Tav_CommitA(garden_, nullptr, nullptr));
  }

  // Runs the query. Returns the numbers of the records on the page with its results, and the error message of
  // the query if there is one.
  std::string Answer(const std::string& query, const std::string& description) {
    // The page without query and description serves as the numbering: a record's number is its
    // position there, counted from 1.
    const Page all(garden_, "", ""), page(garden_, "", description.c_str());
    // Change the query of an existing binder, because the error message is lost if a binder is created with
    // this query.
    EXPECT_TAV(Tav_ChangeQueryA(page.binder, query.c_str(), nullptr, nullptr));
    std::string answer;
    // Looks up each result by its ID in the full page. Results at positions 1 and 2 of that page
    // become "2 3", in the order in which the page with the results has them.
    for (uint32_t i = 0; i < page.Count(); ++i)
      for (uint32_t number = 0; number < all.Count(); ++number)
        if (all.Id(number) == page.Id(i)) answer += (i ? " " : "") + std::to_string(number + 1);
    // A plain function pointer can't capture anything, so the answer travels through the untyped
    // pointer. Only entries of kind 0 add their text.
    const auto addMessage = [](void* answer, uint32_t kind, uint32_t, const char* text, uint32_t) {
      if (kind == 0) *static_cast<std::string*>(answer) += text;
      return 1;
    };
    if (page.binder) Tav_EnumQueryMapA(page.binder, addMessage, &answer);
    // A query with neither records nor a message answers "none", which is then compared with the
    // document like any other result.
    return answer.empty() ? "none" : answer;
  }

  tagTAV* garden_;
};

TEST_F(ServerQueries, ReportsErrorsOnlyInTheQueryMap) {
  // The answer is the record numbers followed directly by the message: "2 3" are the records with
  // the ash, and the message starts with the bracket.
  for (const char* query : {"ash red", "ash-red"})
    EXPECT_THAT(Answer(query, "[include:[hitrecords]]"), testing::StartsWith("2 3] expected at position 4"));
  // The same query given when the binder is created yields no records at all, unlike the change of
  // query in Answer.
  EXPECT_EQ(Page(garden_, "ash red", "[include:[hitrecords]]").Count(), 0u);
}

TEST_F(ServerQueries, DocumentedExamplesReturnTheirResults) {
  std::ifstream page(platform::GetBuildPath("sources/docs/server_queries.md"));
  int checked = 0;
  bool arePages = false;
  for (std::string line; std::getline(page, line);) {
    // Stays set from this heading to the end of the document. Examples before it are queries;
    // those after it are page descriptions, tried with the query "rose".
    arePages |= line == "## Pages";
    // A row of three columns ends with a separator too, so it splits into four pieces, the last
    // one empty. Other lines are skipped.
    const std::vector<std::string> cells = Split(line, " |");
    if (!line.starts_with("| `") || cells.size() != 4) continue;
    // Cuts the bar, blank and quote in front and the quote at the end. A cell of 14 characters
    // with the examples ash and oak keeps 10, which then split into the two.
    const auto examples = Split(cells[0].substr(3, cells[0].size() - 4), "`, `");
    const auto answers = Split(cells[2].substr(1), ", ");
    // The loop below uses one index for both lists, so they must be equally long.
    ASSERT_EQ(examples.size(), answers.size()) << line;
    for (size_t i = 0; i < examples.size(); ++i, ++checked)
      EXPECT_EQ(arePages ? Answer("rose", examples[i]) : Answer(examples[i], "[include:[hitrecords]]"),
                answers[i])
          << examples[i];
  }
  // Fails if the rows no longer have the expected form, as the loop would then skip them all and
  // check nothing.
  EXPECT_GT(checked, 50);
}

}  // namespace
}  // namespace system_test
