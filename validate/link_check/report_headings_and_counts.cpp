// The part of ReportSectionWriter that runs scripts and writes counts.
#include "filters/kit/character_and_paragraph_formats.h"
#include "query/quoted_literals.h"
#include "validate/link_check/report_section_writer.h"
#include "validate/validate.enu.h"

namespace validate {
namespace {

// Finds all records with a certain field in one section of the report, and the headings above these records.
// The placeholders stand for the section and the field.
constexpr char kMessagesQuery[] =
    "[s][addparents,Section:[addparents,Source:[addparents,Item:[addparents,Sub Section:"
    "[and:[tocnode,%s][Field,%s:]]]]]]";

}  // namespace

// Runs the rows in order. Message base, kind and label stay in `list` and apply to the following
// rows until another row replaces them. `actions` runs parallel to the script and needs an entry
// for each row: it decides what is written, while the row's own action is used only to recognize
// the two kinds of settings.
void ReportSectionWriter::DoScript(Script script, const Actions& actions, const XLinksChk* infobase) {
  List list{.infobase = infobase};
  uint32_t skipsBelow = 0;
  for (size_t i = 0; i < script.size(); ++i) {
    const TF_SCRIPT& row = script[i];
    // Rows with these two actions also affect later sections. Therefore, they are processed even if their own
    // section is turned off.
    if (row.action == DO_ACT::kMessages) {
      list.messageBase = row.value;
      list.kindTextId = row.title;
    } else if (row.action == DO_ACT::kLabel) {
      list.labelTextId = row.title;
    } else if (row.GetLevel() >= skipsBelow) {
      // Rows with a lower level than a heading that is turned off belong to it. For example, if
      // such a heading has level 3, rows of levels 1 and 2 are skipped, and the next row of level
      // 3 or higher is processed and sets the limit anew. WriteRow ignores the heading itself.
      skipsBelow = actions[i] == DO_ACT::kHeadingOff ? row.GetLevel() : 0;
      WriteRow(row, actions[i], list);
    }
  }
}

// Takes the list by value, so that the class and flags set for one row don't carry over to the
// next.
void ReportSectionWriter::WriteRow(const TF_SCRIPT& row, DO_ACT action, List list) {
  const char* const title = row.title ? report_.GetString(row.title) : "";
  switch (action) {
    case DO_ACT::kHeading:
      progress_.AdvanceToNextHeading();
      return report_.WriteHeading(static_cast<HeadingLevel>(row.value), title);
    case DO_ACT::kOlderList:
    case DO_ACT::kCurrentList:
      // Only the list for the rules in use is written. With the rules of version 3.1, for example,
      // kCurrentList compares false with true and returns.
      if ((action == DO_ACT::kOlderList) != data_.rules31) return;
      [[fallthrough]];
    case DO_ACT::kList:
      progress_.AdvanceToNextHeading();
      if (row.title) report_.WriteHeading(kItem, title);
      // Begins a section even if the row has no title. Otherwise, the names would end up under the
      // previous section.
      toFix_.NewSection(title);
      list.recordClass = TFRC{row.item};
      list.flags = row.value;
      return DoList(list);
    case DO_ACT::kToFixList:
      toFix_.NewSection(title);
      return ListUnused(TFRC{row.item});
    case DO_ACT::kCountHeading:
      // This is the same limit as in DoTfCodeCount, so the column heads and the lines below them
      // appear or disappear together.
      if (data_.reportLevel < FLTLOG_WARNING) return;
      BeginColumnHeads(kNameList);
      report_.WriteCode(TF_TABS, nullptr, 2);
      return report_.WriteString(title);
    case DO_ACT::kCountLine:
      return DoTfCodeCount(row);
    case DO_ACT::kSummaryLine:
      return DoSummeryCount(row, list.labelTextId);
    default:
      return;
  }
}

void ReportSectionWriter::BeginLine(const char* style) const {
  report_.WriteCode(TF_RECORD_NEW);
  report_.WriteCode(TF_PARA_STYLE, style);
}

void ReportSectionWriter::BeginColumnHeads(const char* style) const {
  BeginLine(style);
  flt::CFltChar format;
  format.setItalic(1);
  report_.WriteCode(TF_CHARFORMAT, &format);
}

void ReportSectionWriter::WriteCount(uint32_t count) const {
  report_.WriteCode(TF_TAB);
  report_.WriteField("Count", std::to_string(count));
}

void ReportSectionWriter::DoTfCodeCount(const TF_SCRIPT& row) const {
  if (data_.reportLevel < FLTLOG_WARNING) return;
  BeginLine(kNameList);
  WriteCount(data_.GetTfCodeCount(row.item));
  report_.WriteCode(TF_TAB);
  report_.WriteField("TF Code", report_.GetString(row.title));
}

// Writes a count and its title. The title becomes a link to the messages only if there are some
// and the report level is high enough to show them; `row.value` is the lowest level that does.
void ReportSectionWriter::DoSummeryCount(const TF_SCRIPT& row, uint32_t reportPart) const {
  const uint32_t count = data_.GetTfCodeCount(row.item);
  const std::string title = report_.GetString(row.title);
  BeginLine(kNameList);
  WriteCount(count);
  report_.WriteCode(TF_TAB);
  if (count == 0) return report_.WriteString(title);
  if (data_.reportLevel < row.value) return report_.WriteString(title + report_.GetString(msg::kNotReported));

  // The section title is inserted as a quoted literal, whereas the field name goes into the query
  // as it is. `link` only points to the text, so `query` has to exist until the code is written.
  const std::string query = common::FormatPrintf(
      kMessagesQuery,
      {query::InsertQueryLiterals(report_.GetString(reportPart), query::Literal::kServer), row.name});
  const FLTQUERYLINK link{.query = query.c_str(), .showsOnlyHits = true};
  report_.WriteCode(TF_QUERY_LINK, &link);
  report_.WriteString(title);
  report_.WriteCode(TF_END_LINK);
}

}  // namespace validate
