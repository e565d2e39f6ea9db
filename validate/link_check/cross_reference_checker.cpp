/*
 * Judges one name at a time by its counts and flags in the cross-reference tree, and by asking an
 * infobase if the list has one. Find first checks definition and use, then runs the one check that
 * the flags of the list select, and returns the messages of both. Query texts go through a parser
 * that calls back with the names in them. This can raise the link count of a group in the tree, so
 * queries must be checked before the groups they mention.
 */
#include "validate/link_check/cross_reference_checker.h"

#include "platform/code_page.h"
#include "validate/validate.enu.h"

namespace validate {
namespace {

// Offsets to add to a MessageBase, which is the first of three messages.
constexpr uint32_t kDefinedTwice = 0, kNotDefined = 1, kNeverApplied = 2;
constexpr uint32_t kEmptyQueryText = 6400;

// Kinds without a record class give nullopt, which makes the query check pass over the name.
// Levels and partitions share a class.
std::optional<TFRC> ClassOfName(query::QUERYTOKEN kind) {
  switch (kind) {
    case query::QUERYTOKEN::kField:
      return kFields;
    case query::QUERYTOKEN::kHighlighter:
      return kHighlighters;
    case query::QUERYTOKEN::kGroup:
      return kGroups;
    case query::QUERYTOKEN::kLevel:
    case query::QUERYTOKEN::kPartition:
      return kLevels;
    default:
      return std::nullopt;
  }
}

}  // namespace

CFltLogMessageDataList CrossReferenceChecker::Find(const List& list,
                                                   const CrossReferenceTable::Entry& entry) {
  Faults faults(messages_, data_.reportLevel);
  const VDBDATAITEM& item = entry.item;
  if (list.messageBase != kNoMessages && !(list.flags & kNoDefinitions)) CheckDefinition(list, item, faults);
  switch (list.Check()) {
    case kCheckLevels:
      CheckLevel(list, entry, faults);
      break;
    case kCheckGroups:
      if (item.applied == 0)
        faults.Add(list.messageBase + kNeverApplied, {messages_.GetString(list.kindTextId)});
      // CountLinkTo raises this count while the queries are checked, so 0 means that no query has
      // led to the group so far.
      if (data_.HasLinkOption(kRequireQueryToGroups) && item.referenced == 0)
        faults.Add(msg::kGroupNotQueried, {entry.name});
      break;
    case kCheckNamedPopups:
      if (!item.Exists())
        faults.Add(kKindMessages + kNotDefined, {messages_.GetString(GetKindTextId(kNamedPopups))});
      break;
    case kCheckObjects:
      CheckObject(list, entry, faults);
      break;
    case kCheckQueries:
      CheckQuerySyntax(list, entry.name, faults);
      break;
    case kCheckAddresses:
      if (platform::ToLower(entry.name).starts_with("file:")) faults.Add(msg::kFileOfThisComputer);
      break;
    case kCheckOtherJumps:
      if (list.infobase) list.infobase->IsValidJumpDest(entry.name, faults);
      break;
    case kCheckOtherObjects:
      if (list.infobase) list.infobase->ObjectExists(list.className, entry.name, faults);
      break;
  }
  return faults;
}

// A message number is the base of the list plus an offset: a name that is defined twice and never
// applied gets base + 0 and base + 2. Early use is reported only for names that exist.
void CrossReferenceChecker::CheckDefinition(const List& list, const VDBDATAITEM& item, Faults& faults) const {
  const auto add = [&](uint32_t number) {
    faults.Add(number, {list.kindTextId ? messages_.GetString(list.kindTextId) : ""});
  };
  if (item.defined > 1) add(list.messageBase + kDefinedTwice);
  if (!item.Exists()) {
    add(list.messageBase + kNotDefined);
  } else if (item.flags & kUsedEarly) {
    faults.Add(msg::kUsedBeforeDefined, {messages_.GetString(GetKindTextId(list.recordClass))});
  }
  // With kShowLinks, a link is a use as well: a name with 0 applied and 2 referenced passes there,
  // but is unused in other lists.
  const bool isUsed = item.applied > 0 || ((list.flags & kShowLinks) && item.referenced > 0);
  const bool needsUse = !(list.flags & kNoCounts) &&
                        (list.messageBase != kDestinationMessages || data_.HasLinkOption(kUnusedJumpDest));
  if (needsUse && !isUsed) add(list.messageBase + kNeverApplied);
}

void CrossReferenceChecker::CheckLevel(const List& list, const CrossReferenceTable::Entry& level,
                                       Faults& faults) const {
  // For a level, `referenced` holds the number of its styles: 0 means not defined, 1 is right, and
  // 2 or more means defined twice.
  const uint32_t styles = level.item.referenced;
  if (styles > 1) faults.Add(kKindMessages + kDefinedTwice, {messages_.GetString(list.kindTextId)});
  if (styles > 0) return;
  faults.Add(platform::EqualNoCase(level.name, kNormalLevel) ? msg::kNormalLevelNotDefined
                                                             : kKindMessages + kNotDefined,
             {messages_.GetString(list.kindTextId)});
}

void CrossReferenceChecker::CheckObject(const List& list, const CrossReferenceTable::Entry& object,
                                        Faults& faults) const {
  if (list.family != kHandlerObjects || !object.item.Exists()) return;
  const std::string* otherClass = nullptr;
  // Looks up the name in the classes of the family and keeps the first other class that has it.
  // The pointer is used after ListAll returns, so the class name must live in the tree and not in
  // a temporary.
  tree_.ListAll(list.family, [&](const CrossReferenceTable::Entry& objectClass) {
    const VDBDATAITEM* other = tree_.Retrieve(object.name, ChkLksDataTree::GetObjClass(objectClass.item));
    // This compares addresses, so `object.item` has to be the item in the tree itself. A copy
    // would look like another object.
    if (!otherClass && other && other != &object.item && other->Exists()) otherClass = &objectClass.name;
  });
  if (otherClass) faults.Add(msg::kObjectOfOtherClass, {*otherClass});
}

void CrossReferenceChecker::CheckQuerySyntax(const List& list, std::string_view typedQuery, Faults& faults) {
  if (typedQuery == " ") return faults.Add(msg::kParsingQuery, {messages_.GetString(kEmptyQueryText)});
  const NameCallback checkName = [&](query::QUERYTOKEN kind, const std::string& name, bool hasWildcards) {
    const std::optional<TFRC> recordClass = ClassOfName(kind);
    // If a record class is turned off, its names were not recorded, so they can't be checked.
    if (list.isExternal || hasWildcards || !recordClass || data_.IsDisabled(*recordClass)) return;
    // An infobase judges the query as a whole further down, so single names are looked up only
    // without one. Links to groups are counted in both cases.
    if (!list.infobase) CheckExistance(name, *recordClass, faults);
    if (recordClass == kGroups) CountLinkTo(name);
  };
  // Under the older rules the typed text is searched for names directly. It isn't translated, so
  // no syntax error is reported from here on.
  if (data_.rules31 && !list.infobase) return ownQueries_.FindNames31(typedQuery, checkName);

  LinkQueryParser& reader = list.isExternal ? otherQueries_ : ownQueries_;
  // A query for another infobase is used as typed, while an own query is first converted by the
  // parser that has the locale of the tree.
  const std::string stored = list.isExternal ? std::string(typedQuery) : reader.GetStoredForm(typedQuery);
  const query::ComponentResult server = reader.TavFlt_Translate(stored);
  // `server.text` has two roles: the error message after a failure, and otherwise the translated
  // query, which the infobase gets below.
  if (server.code != QUERY_OK) return faults.Add(msg::kParsingQuery, {server.text});
  reader.FindNames(stored, checkName);
  if (list.infobase) list.infobase->IsValidQueryTry(server.text, faults);
}

void CrossReferenceChecker::CheckExistance(const std::string& name, TFRC recordClass, Faults& faults) const {
  const char* const kind = messages_.GetString(GetKindTextId(recordClass));
  if (name.empty()) return faults.Add(msg::kQueryWithoutName, {kind});
  const VDBDATAITEM* item = tree_.Retrieve(name, recordClass);
  // A field that is missing from the tree gets two messages, not defined and not applied. A group
  // can get only the second.
  if (recordClass != kGroups && !(item && item->Exists()))
    faults.Add(msg::kQueriedButNotDefined, {kind, name});
  if (!item || item->applied == 0) faults.Add(msg::kQueriedButNotApplied, {kind, name});
}

void CrossReferenceChecker::CountLinkTo(const std::string& groupName) {
  VDBDATAITEM* item =
      data_.HasLinkOption(kRequireQueryToGroups) ? tree_.Retrieve(groupName, kGroups) : nullptr;
  // Going from 0 to 1 is enough, because Find only tests for 0. Checking the same query again
  // changes nothing.
  if (item && item->referenced == 0) item->IncCount(kReferenced);
}

}  // namespace validate
