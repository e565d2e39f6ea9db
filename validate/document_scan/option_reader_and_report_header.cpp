/*
 * BeginReport turns the options of the step into a WholeData and writes the title, a legend at the
 * highest report levels, the chosen options and the sections that are switched off. The same
 * WholeData passes through the helpers in order: ReadOptions creates it, WriteOptions only reads
 * it, and SwitchItemsOff updates it from the customization entries. A syntax-only step skips the
 * last two, so its link options keep their defaults.
 */
#include "validate/document_scan/option_reader_and_report_header.h"

#include <algorithm>
#include <utility>

#include "validate/base/validation_results_folder.h"
#include "validate/validate.enu.h"

namespace validate {
namespace {

struct LinkSwitch {
  const char* name;
  LinkOption option;
  bool usual;
  uint32_t text;
};
// A row serves twice: ReadOptions turns on its option bit, and WriteOptions lists its text in the
// report, in this order. A new switch therefore needs just a new row.
constexpr LinkSwitch kLinkSwitches[] = {
    {"TryExternalLinks", kTryExternalLinks, true, msg::kTryExternalLinks},
    {"TryQueryLinks", kTryQueryLinks, true, msg::kTryQueryLinks},
    {"ReqQueryToGroups", kRequireQueryToGroups, false, msg::kRequireQueriesToGroups},
    {"UnusedJumpDest", kUnusedJumpDest, false, msg::kUnusedDestinations},
    {"OutputBadLinkFile", kOutputBadLinkFile, false, msg::kWriteBadLinkFile}};

WholeData ReadOptions(const tagFLTOPTREAD* options) {
  const auto isSet = [&](const char* name, bool usual) {
    return flt::FltOptGetInt(options, name, usual) != 0;
  };
  WholeData whole;
  whole.library = flt::FltOptGetStr(options, "VDBDLL", "DOD4.DLL");
  whole.isInfobase = isSet("TAV", false);
  whole.syntaxOnly = isSet("SyntaxOnly", false);
  whole.doCounts = isSet("DoCounts", true);
  whole.stopsOnErrors = isSet("Stop", false);
  whole.reportsRecords = isSet("ReportRecNum", true);
  // A level of 0 or below becomes 1. Values above FLTLOG_ALL are kept here, and BeginReport caps
  // them for the log alone.
  whole.reportLevel = std::max(flt::FltOptGetInt(options, "RptErrLev", kReportAll), 1);
  if (whole.syntaxOnly) return whole;

  whole.rules31 = isSet("Rules31", false);
  for (const LinkSwitch& link : kLinkSwitches)
    if (isSet(link.name, link.usual)) whole.linkOptions |= link.option;
  if (whole.HasLinkOption(kOutputBadLinkFile))
    whole.toFixExtension = GetToFixExtension(flt::FltOptGetStr(options, kToFixExtensionOption));
  return whole;
}

void WriteLegend(const CFilterWriteLog& report) {
  report.WriteHeading(kSection, report.GetString(msg::kLegend));
  report.WriteCode(TF_RECORD_NEW);
  // A nonzero result means that the field was not accepted. Leaving here keeps the end codes below
  // from appearing without their start.
  if (report.WriteCode(TF_FIELD, "Error") != 0) return;
  report.WriteString(report.GetString(msg::kAboutErrorField));
  report.WriteCode(TF_END_FIELD, "Error");
  report.WriteCode(TF_END_PARA);
  report.WriteField("Warning", report.GetString(msg::kAboutWarningField));
  report.WriteCode(TF_END_PARA);
  report.WriteField("Name", report.GetString(msg::kAboutNameField));
}

void WriteLine(const CFilterWriteLog& report, uint32_t text) {
  report.WriteCode(TF_NEW_LINE);
  report.WriteString(report.GetString(text));
}

void WriteOptions(const CFilterWriteLog& report, const WholeData& whole) {
  report.WriteHeading(kSection, report.GetString(msg::kReportOptions));
  if (whole.rules31) WriteLine(report, msg::kOlderRules);
  for (const LinkSwitch& link : kLinkSwitches)
    if (whole.HasLinkOption(link.option)) WriteLine(report, link.text);
}

void SwitchItemsOff(const CFilterWriteLog& report, WholeData& whole) {
  bool hasHeading = false;
  for (const auto& [name, value] : flt::FltOptGetEntries(report.Tool()->stepOptions, kItemsSection)) {
    // An entry with the value 1 leaves its section on, while one with 0 goes on to be switched
    // off.
    if (flt::ParseLeadingNumber(value) != 0) continue;
    std::optional<uint32_t> title = CustomizeScript(TfScriptMain, whole.mainActions, name, whole.disabled);
    if (!title) title = CustomizeScript(TfScriptDisable, whole.disableActions, name, whole.disabled);
    if (!title) {
      report.FltLogMessage(msg::kNoSuchSection, {name});
      continue;
    }
    // The old value is false just for the first section found, so the subheading appears once, and
    // not at all if nothing is switched off.
    if (!std::exchange(hasHeading, true))
      report.WriteHeading(kSubSection, report.GetString(msg::kDisabledSections));
    WriteLine(report, *title);
  }
  // `end` is exclusive, hence the + 1 that includes kOtherObjects. Count after the loop, because
  // CustomizeScript gets `whole.disabled` to mark what is off.
  const auto isAnyOn = [&](size_t first, size_t end) {
    return std::count(&whole.disabled[first], &whole.disabled[end], false) > 0;
  };
  whole.checksInternal = isAnyOn(kLevels, kFirstAssignedClass);
  whole.checksExternal = isAnyOn(kOtherJumps, kOtherObjects + 1);
}

}  // namespace

WholeData BeginReport(const CFilterWriteLog& report) {
  WholeData whole = ReadOptions(report.Tool()->stepOptions);
  whole.stepType = report.Tool()->stepType;
  // Set the level before writing, so that it already applies when SwitchItemsOff logs an unknown
  // section name.
  report.Tool()->logObject->SetHighestClass(std::min<uint32_t>(whole.reportLevel, FLTLOG_ALL));

  report.WriteCode(TF_RECORD_NEW);
  report.WriteCode(TF_CHAR_STYLE, "Title");
  report.WriteString(report.GetString(msg::kValidatorReport));
  report.WriteCode(TF_END_CHAR_STYLE, "Title");
  if (whole.reportLevel >= kReportAll) WriteLegend(report);
  if (!whole.syntaxOnly) {
    WriteOptions(report, whole);
    SwitchItemsOff(report, whole);
  }
  report.WriteHeading(kSection, report.GetString(msg::kSyntaxChecking));
  HideNotices(report.Tool());
  return whole;
}

}  // namespace validate
