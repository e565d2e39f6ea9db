// Writes the parts of the report that are described by scripts: headings, counts, and lists of names with the
// messages about them.
#pragma once

#include "validate/link_check/cross_reference_checker.h"
#include "validate/link_check/to_fix.h"

namespace validate {

class ReportSectionWriter {
 public:
  ReportSectionWriter(const CFilterWriteLog& report, Progress& progress, ChkLksDataTree& tree)
      : report_(report),
        progress_(progress),
        tree_(tree),
        data_(tree.data),
        sharedFolder_(tree.documents.GetSharedFolderLength()),
        faults_(report, tree) {}

  // Runs a script. If `infobase` isn't null, the queries in links are tested in this infobase.
  void DoScript(Script script, const Actions& actions, const XLinksChk* infobase = nullptr);
  void DoScript(Script script) { DoScript(script, GetActions(script)); }

  // Returns null if the infobase can't be opened. The report then contains a message.
  std::unique_ptr<XLinksChk> OpenInfobase(const std::string& name, const std::string& passPhrase = {}) const;
  const ToFix& GetToFix() const { return toFix_; }

 private:
  using Entry = CrossReferenceTable::Entry;

  // Defined in report_headings_and_counts.cpp:
  void WriteRow(const TF_SCRIPT& row, DO_ACT action, List list);
  void DoTfCodeCount(const TF_SCRIPT& row) const;
  void DoSummeryCount(const TF_SCRIPT& row, uint32_t reportPart) const;
  void BeginLine(const char* style) const;
  void WriteCount(uint32_t count) const;
  void BeginColumnHeads(const char* style) const;

  // Defined in report_section_writer.cpp:
  void DoList(const List& list);
  // Sorts items by name, in the order that the report uses.
  template <typename Item, typename Name>
  void Sort(std::vector<Item>& items, Name getName);
  std::vector<const Entry*> GetSortedEntries(TFRC recordClass);
  size_t ListNames(const List& list);
  size_t ListObjClasses(const List& list);
  void ListXLinks(const Entry& infobase);
  VDBDATAITEM CollectLinks(const XLinkData& classes);
  void ListUnused(TFRC recordClass);
  bool ShowsCounts(const List& list) const { return data_.doCounts && !(list.flags & kNoCounts); }
  const char* GetListStyle(const List& list) const;
  void WriteColumnHeads(const List& list) const;
  void WriteName(const List& list, const Entry& entry) const;
  void WriteRecordNumbers(const VDBDATAITEM& item) const;

  const CFilterWriteLog& report_;
  Progress& progress_;
  ChkLksDataTree& tree_;
  const WholeData& data_;
  const size_t sharedFolder_;
  CrossReferenceChecker faults_;
  ToFix toFix_;
};

// The report's paragraph styles for lists with one count, with two counts, and without counts.
constexpr char kNameList[] = "Name List", kObjectList[] = "Object List",
               kPlainList[] = "Name List (No count)";

}  // namespace validate
