// Finds what is wrong with a name. Showing, counting, flagging and the to-fix list all go by its answer.
#pragma once

#include "validate/base/data_tree.h"
#include "validate/report/infobase_checker.h"
#include "validate/report/message_list.h"
#include "validate/report/queries.h"

namespace validate {

// One list of the report.
struct List {
  uint32_t Check() const { return flags & kCheckMask; }

  TFRC recordClass{};
  uint32_t flags = 0;  // ListFlags
  uint32_t messageBase = kNoMessages;
  uint32_t kindTextId = 0, labelTextId = 0;  // the numbers of texts
  TFRC family{};                             // these two: of a list of objects
  std::string className;
  bool isExternal = false;              // its names are those of another infobase
  const XLinksChk* infobase = nullptr;  // in which they can be tried
};

class FaultFinder {
 public:
  FaultFinder(const flt::Messages& messages, ChkLksDataTree& tree)
      : messages_(messages), tree_(tree), data_(tree.data), ownQueries_(tree.locale) {}

  // A group that a query names is marked as linked to.
  CFltLogMessageDataList Find(const List& list, const NameTable::Entry& entry);

 private:
  using Faults = CFltLogMessageDataList;

  void CheckDefinition(const List& list, const VDBDATAITEM& item, Faults& faults) const;
  void CheckLevel(const List& list, const NameTable::Entry& level, Faults& faults) const;
  void CheckObject(const List& list, const NameTable::Entry& object, Faults& faults) const;
  void CheckQuerySyntax(const List& list, std::string_view typedQuery, Faults& faults);
  void CheckExistance(const std::string& name, TFRC recordClass, Faults& faults) const;
  void CountLinkTo(const std::string& group);

  const flt::Messages& messages_;
  ChkLksDataTree& tree_;
  const WholeData& data_;
  QueryReader ownQueries_, otherQueries_{0};
};

}  // namespace validate
