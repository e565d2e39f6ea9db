/*
 * Loads the collected data from the results folder into a tree, writes the report from it and
 * saves the updated tree. Report::Write determines the order: title, internal checks, external
 * checks and finally the summaries, with the counts of each part stored as soon as it ends. If
 * only the syntax is checked, just the summaries are written. The tree is shared by reference, so
 * marks and counts set while writing are part of what FrCheckLks::Parse saves at the end.
 */
#include "validate/link_check/validation_report_generator.h"

#include "platform/mixed_text.h"
#include "validate/base/validation_results_folder.h"
#include "validate/link_check/report_section_writer.h"
#include "validate/validate.enu.h"

namespace validate {
namespace {

constexpr size_t kMaxTitle = 127;

class Report {
 public:
  Report(CFilterWriteLog& report, Progress& progress, ChkLksDataTree& tree)
      : report_(report), tree_(tree), whole_(tree.data), lists_(report, progress, tree) {}

  // Returns 0, or TFERR_VERSION if the infobase can't be checked according to the rules of version 3.1.
  int32_t Write() {
    report_.BeginMessages(whole_.reportLevel, TF_NEW_LINE);
    int32_t result = 0;
    if (!whole_.syntaxOnly) {
      DoTitleHeading();
      result = CheckInternal();
      // Runs even if CheckInternal stopped early. Its result is returned only at the end, so the
      // external part and the summaries are still written and the messages are closed properly.
      report_.StoreCounts(whole_, kInternalMessages);
      if (whole_.checksExternal) lists_.DoScript(TfScriptXLinks);
      report_.StoreCounts(whole_, kExternalMessages);
    }
    lists_.DoScript(TfScriptSummary);
    if (whole_.checksInternal) lists_.DoScript(TfScriptLinkSummary);
    if (whole_.checksExternal) lists_.DoScript(TfScriptXLinkSummary);
    report_.WriteCode(TF_RECORD_NEW);
    report_.EndMessages();
    return result;
  }

  const std::string& GetToFixList() const { return lists_.GetToFix().GetText(); }

 private:
  const _FLTBUILDINFO* Build() const { return report_.Tool()->buildInfo; }

  // Uses the first title available: the one in the data, the one from the build information, the
  // number of sources if there are several, or else the file name of the source. The build
  // information can be null.
  void DoTitleHeading() const {
    std::string title = whole_.title.empty() && Build() ? Build()->title : whole_.title;
    const size_t sources = tree_.documents.GetAll().size();
    if (title.empty() && sources > 1)
      title = common::FormatPrintf(report_.GetString(msg::kSources), {sources});
    if (title.empty()) title = platform::MixedToRecordText(flt::GetPtrToBaseFileName(tree_.source));
    report_.WriteHeading(kSection, report_.GetString(msg::kInternalChecking));
    report_.WriteHeading(kSource, title);
    // The limit applies to the prefix and the title together, so a long prefix leaves less room
    // for the title.
    report_.WriteCode(TF_TITLE, (report_.GetString(msg::kTitlePrefix) + title).substr(0, kMaxTitle).c_str());
  }

  // The infobase is opened before `checksInternal` is tested, so the version is compared even if
  // the internal checks are off. If it can't be opened, `own` is null and the main script runs
  // without testing queries in it.
  int32_t CheckInternal() {
    std::unique_ptr<XLinksChk> own;
    if (!tree_.infobase.empty() && whole_.HasLinkOption(kTryQueryLinks)) {
      report_.WriteCode(TF_RECORD_NEW);
      own = lists_.OpenInfobase(tree_.infobase, Build() ? Build()->passPhrase : "");
      if (own) own->ReportInfobaseVersion(whole_.title);
    }
    // Infobases of version 3.1 can't be opened, because there is no engine for them. So if the infobase is
    // open, it has the current version, and the rules of version 3.1 don't apply.
    if (own && whole_.rules31) {
      report_.FltLogMessage(msg::kNotByOlderRules);
      return TFERR_VERSION;
    }
    if (!whole_.checksInternal) return 0;
    lists_.DoScript(TfScriptMain, whole_.mainActions, own.get());
    if (whole_.HasLinkOption(kOutputBadLinkFile) && whole_.HasLinkOption(kUnusedJumpDest))
      lists_.DoScript(TfScriptUnusedDest);
    return 0;
  }

  CFilterWriteLog& report_;
  ChkLksDataTree& tree_;
  WholeData& whole_;
  ReportSectionWriter lists_;
};

// Adds up failures and errors of all three parts. Warnings and notices don't count, so they can't
// make the step fail.
uint32_t CountErrors(const WholeData& whole) {
  uint32_t sum = 0;
  for (const TFSC part : {kSyntaxMessages, kInternalMessages, kExternalMessages})
    sum += whole.GetErrCount(part, FLTLOG_FAILURE) + whole.GetErrCount(part, FLTLOG_ERROR);
  return sum;
}

}  // namespace

int32_t FrCheckLks::Parse(const std::string& path) {
  CFilterWriteLog log(*this);
  Progress progress(*this, path);
  // Gives the user a chance to cancel before the data is loaded.
  progress.SendStatusOrThrow();
  const ValidationResultsFolder directory(*this, path);
  ChkLksDataTree tree;
  directory.Load(tree);

  Report report(log, progress, tree);
  // With any result other than 0, neither the to-fix list nor the tree is saved.
  if (const int32_t result = report.Write()) return result;
  WholeData& whole = tree.data;
  if (whole.HasLinkOption(kOutputBadLinkFile)) {
    // The path belongs to the tree's data, so it has to be set before the tree is saved.
    whole.toFixPath = directory.GetToFixPath(whole.toFixExtension);
    directory.SaveToFixList(whole.toFixExtension, report.GetToFixList());
  }
  directory.Save(tree);

  // Comes after saving, so the results and the to-fix list are available even if errors make the
  // step fail.
  if (!whole.stopsOnErrors || CountErrors(whole) == 0) return 0;
  FltLogMessage(msg::kValidationFailed, {CountErrors(whole), GetString(msg::kErrors)});
  return TFERR_STEP_TEST;
}

}  // namespace validate
