// Finds out what is wrong with a name. The report, the counts, the marks in the database and the to-fix list
// all depend on this result.
#pragma once

#include "validate/base/cross_reference_database.h"
#include "validate/link_check/infobase_link_target_lookup.h"
#include "validate/link_check/link_query_parser.h"
#include "validate/link_check/message_list.h"

namespace validate {

// A list of names in the report, such as all fields.
struct List {
  uint32_t Check() const { return flags & kCheckMask; }

  TFRC recordClass{};
  uint32_t flags = 0;  // a combination of ListFlags
  uint32_t messageBase = kNoMessages;
  // String IDs of the kind of item, such as "Field", and of the column label.
  uint32_t kindTextId = 0, labelTextId = 0;
  TFRC family{};  // the family and class of the objects, if this is a list of objects
  std::string className;
  bool isExternal = false;              // whether the names belong to another infobase
  const XLinksChk* infobase = nullptr;  // the infobase in which the names can be checked, or null
};

class CrossReferenceChecker {
 public:
  CrossReferenceChecker(const flt::Messages& messages, ChkLksDataTree& tree)
      : messages_(messages), tree_(tree), data_(tree.data), ownQueries_(tree.locale) {}

  // Returns the messages for the report about a name. In the list of queries, each name is the text of a
  // query. If it contains a group, the function also remembers that there is a link to this group.
  CFltLogMessageDataList Find(const List& list, const CrossReferenceTable::Entry& entry);

 private:
  using Faults = CFltLogMessageDataList;

  void CheckDefinition(const List& list, const VDBDATAITEM& item, Faults& faults) const;
  void CheckLevel(const List& list, const CrossReferenceTable::Entry& level, Faults& faults) const;
  void CheckObject(const List& list, const CrossReferenceTable::Entry& object, Faults& faults) const;
  void CheckQuerySyntax(const List& list, std::string_view typedQuery, Faults& faults);
  void CheckExistance(const std::string& name, TFRC recordClass, Faults& faults) const;
  void CountLinkTo(const std::string& groupName);

  const flt::Messages& messages_;
  ChkLksDataTree& tree_;
  const WholeData& data_;
  LinkQueryParser ownQueries_, otherQueries_{0};
};

}  // namespace validate
