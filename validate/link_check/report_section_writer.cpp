/*
 * Writes the lists of the report from the entries in the tree. DoList chooses between three kinds:
 * infobases, object classes and plain names. The first two call DoList again for the lists inside
 * them, so each path ends in ListNames, which checks the entries, sorts them and writes them with
 * their messages. Along the way, names with errors are marked in the tree and, if the list asks
 * for it, added to the to-fix list.
 */
#include "validate/link_check/report_section_writer.h"

#include "platform/mixed_text.h"
#include "platform/path.h"
#include "validate/validate.enu.h"

namespace validate {
namespace {

constexpr uint32_t kObjectFlags = kShowApplied | kShowLinks | kTwoCounts | kCheckObjects;
constexpr uint32_t kLinkFlags = kShowLinks | kNoDefinitions;

struct ExternalList {
  uint32_t title, label, flags;
};
// Lists of links into another infobase, indexed by kOtherJumps to kOtherObjects.
constexpr ExternalList kExternalLists[] = {
    {msg::kExternalJumpLinks, msg::kDestinationName, kLinkFlags | kToFix | kCheckOtherJumps},
    {msg::kExternalQueryLinks, msg::kQuery, kLinkFlags | kToFix | kCheckQueries},
    {msg::kExternalObjectLinks, msg::kName, kOfObjectClasses}};

// Returns the item with only the positions of its definitions.
VDBDATAITEM GetDefinitions(VDBDATAITEM item) {
  // Relies on the definitions being stored before the other positions. With 2 definitions and 5
  // positions, the first 2 remain. With 5 definitions but only 3 positions, all 3 remain and
  // `overflow` tells that some are missing.
  item.overflow = item.defined > item.records.size();
  item.records.resize(std::min<size_t>(item.records.size(), item.defined));
  return item;
}

}  // namespace

template <typename Item, typename Name>
void ReportSectionWriter::Sort(std::vector<Item>& items, Name getName) {
  // The comparison reports progress, so canceling also interrupts a long sort by an exception. The
  // items are then in no particular order, but the callers' vectors are local and disappear as
  // well.
  const auto isBefore = [&](const std::string& a, const std::string& b) {
    progress_.ReportOccasionally();
    return IsListedBefore(a, b);
  };
  std::ranges::sort(items, isBefore, getName);
}

// The result points to entries inside the tree, so it can be used only as long as these entries
// stay in place.
std::vector<const CrossReferenceTable::Entry*> ReportSectionWriter::GetSortedEntries(TFRC recordClass) {
  std::vector<const Entry*> entries;
  tree_.ListAll(recordClass, [&](const Entry& entry) { entries.push_back(&entry); });
  Sort(entries, &Entry::name);
  return entries;
}

void ReportSectionWriter::DoList(const List& list) {
  size_t count = 0;
  if (list.flags & kOfInfobases) {
    const std::vector<const Entry*> infobases = GetSortedEntries(list.recordClass);
    for (const Entry* infobase : infobases) ListXLinks(*infobase);
    count = infobases.size();
  } else if (list.flags & kOfObjectClasses) {
    count = ListObjClasses(list);
  } else {
    // Without this message, a list that wasn't checked would look like one without errors.
    if (list.Check() == kCheckNothing) report_.FltLogMessage(msg::kNotValidated);
    count = ListNames(list);
  }
  // An empty list is mentioned only if the report lists all names. At lower levels, a list can
  // also be empty because no name has a message.
  if (count > 0 || data_.reportLevel < kReportAll) return;
  BeginLine(kPlainList);
  report_.WriteCode(TF_TAB);
  report_.WriteString(report_.GetString(msg::kNoneFound));
}

// Writes the names in a list together with the messages about them. Unless the report lists all names, those
// without messages are left out before sorting. This saves time, because usually only a few names remain,
// even in a long list.
size_t ReportSectionWriter::ListNames(const List& list) {
  struct Found {
    const Entry* entry;
    CFltLogMessageDataList faults;
  };
  std::vector<Found> found;
  tree_.ListAll(list.recordClass, [&](Entry& entry) {
    progress_.ReportOccasionally();
    CFltLogMessageDataList faults = faults_.Find(list, entry);
    // Sets or clears the mark for every entry of the list, including those that the report leaves
    // out, so no mark from an earlier check remains.
    entry.item.flags = faults.HasType(FLTLOG_ERROR) ? entry.item.flags | kBad : entry.item.flags & ~kBad;
    if (faults.IsSet() || data_.reportLevel >= kReportAll) found.push_back({&entry, std::move(faults)});
  });
  Sort(found, [](const Found& item) -> const std::string& { return item.entry->name; });

  // If names aren't shown, the loop still has to run, because it also logs the messages and fills
  // the to-fix list.
  const bool isShown = data_.reportLevel >= FLTLOG_ERROR;
  if (isShown && !found.empty()) WriteColumnHeads(list);
  for (const auto& [entry, faults] : found) {
    progress_.ReportOccasionally();
    if (isShown) WriteName(list, *entry);
    faults.LogSavedMesList();
    // A warning about a name that is used correctly, but defined several times, only needs its definitions.
    const bool isUseCorrect = !faults.HasType(FLTLOG_ERROR) && list.Check() != kCheckLevels;
    if (isShown && (faults.HasType(FLTLOG_ERROR) || faults.HasType(FLTLOG_WARNING)))
      WriteRecordNumbers(entry->item.defined > 1 && isUseCorrect ? GetDefinitions(entry->item) : entry->item);
    if ((list.flags & kToFix) && faults.HasType(FLTLOG_ERROR)) toFix_.ListName(entry->name);
  }
  return found.size();
}

// Writes one list for each object class and returns the number of classes, not of objects. The
// entries of a family are the classes; the item of each one leads to the record class that holds
// its objects.
size_t ReportSectionWriter::ListObjClasses(const List& list) {
  std::vector<TFRC> families{list.recordClass};
  // Objects whose class isn't predefined have no list of their own, so they are included here.
  if (list.recordClass == kHandlerObjects) families.push_back(kClassObjects);

  size_t count = 0;
  List objects = list;
  // Replaces the flags instead of adding to them. If kOfObjectClasses remained, DoList would come
  // back here instead of listing the objects.
  objects.flags = list.isExternal ? kLinkFlags | kCheckOtherObjects : kObjectFlags;
  objects.messageBase = kObjectMessages;
  for (const TFRC family : families) {
    for (const Entry* objectClass : GetSortedEntries(family)) {
      report_.WriteCode(TF_RECORD_NEW, "Type");
      report_.WriteString(objectClass->name);
      objects.recordClass = ChkLksDataTree::GetObjClass(objectClass->item);
      objects.family = family;
      objects.className = objectClass->name;
      DoList(objects);
      ++count;
    }
  }
  return count;
}

// Writes everything about one infobase that links lead to. `opened` stays null if opening is
// turned off or fails; the lists are written in either case, but then there is no infobase to look
// up their targets in.
void ReportSectionWriter::ListXLinks(const Entry& infobase) {
  progress_.AdvanceToNextHeading();
  const std::string shownName = platform::MixedToRecordText(infobase.name);
  report_.WriteHeading(kSource, shownName);
  report_.WriteCode(TF_GROUP, "External Title");
  report_.WriteCode(TF_RECORD_NEW);
  const XLinkData classes = ChkLksDataTree::GetXLinkData(infobase.item);
  std::unique_ptr<XLinksChk> opened;
  if (data_.HasLinkOption(kTryExternalLinks)) {
    opened = OpenInfobase(infobase.name);
    if (opened)
      opened->ReportInfobaseVersion(infobase.name);
    else
      WriteRecordNumbers(CollectLinks(classes));
  } else {
    report_.FltLogMessage(msg::kExternalLinksOff);
  }

  // `kind` is an index into both arrays, so kExternalLists must have the same order as the classes
  // and an element for each of them.
  for (size_t kind = 0; kind < classes.size(); ++kind) {
    if (!classes[kind]) continue;
    const auto [title, label, flags] = kExternalLists[kind];
    report_.WriteHeading(kSubSection, report_.GetString(title));
    toFix_.NewSection(report_.GetString(title), shownName);
    DoList({.recordClass = classes[kind],
            .flags = flags,
            .labelTextId = label,
            .isExternal = true,
            .infobase = opened.get()});
  }
}

// Returns the positions of all links into another infobase, in the order of the sources.
VDBDATAITEM ReportSectionWriter::CollectLinks(const XLinkData& classes) {
  VDBDATAITEM links;
  const auto add = [&](const Entry& name) { links.Merge(name.item); };
  tree_.ListAll(classes[kOtherJumps], add);
  tree_.ListAll(classes[kOtherQueries], add);
  tree_.ListAll(classes[kOtherObjects], [&](const Entry& objectClass) {
    tree_.ListAll(ChkLksDataTree::GetObjClass(objectClass.item), add);
  });
  // Merging goes name by name and mixes the sources. WriteRecordNumbers needs the positions of a
  // source side by side, or it would repeat the source's path.
  std::ranges::sort(links.records);
  return links;
}

std::unique_ptr<XLinksChk> ReportSectionWriter::OpenInfobase(const std::string& name,
                                                             const std::string& passPhrase) const {
  auto checker = std::make_unique<XLinksChk>(report_, progress_, platform::GetDir(tree_.source));
  return checker->bSuccessfullOpen(name, passPhrase) ? std::move(checker) : nullptr;
}

// Adds the names to the to-fix list only; the report itself doesn't change.
void ReportSectionWriter::ListUnused(TFRC recordClass) {
  std::vector<const Entry*> unused;
  tree_.ListAll(recordClass, [&](const Entry& entry) {
    if (entry.item.referenced == 0) unused.push_back(&entry);
  });
  Sort(unused, &Entry::name);
  for (const Entry* entry : unused) toFix_.ListName(entry->name);
}

const char* ReportSectionWriter::GetListStyle(const List& list) const {
  if (!ShowsCounts(list)) return kPlainList;
  return list.flags & kTwoCounts ? kObjectList : kNameList;
}

// Must write the same columns in the same order as WriteName, or the heads would stand above the
// wrong values.
void ReportSectionWriter::WriteColumnHeads(const List& list) const {
  const auto write = [&](uint32_t text) {
    report_.WriteCode(TF_TAB);
    report_.WriteString(report_.GetString(text));
  };
  BeginColumnHeads(GetListStyle(list));
  if (ShowsCounts(list) && (list.flags & kShowApplied)) write(msg::kApplied);
  if (ShowsCounts(list) && (list.flags & kShowLinks)) write(msg::kLinks);
  write(list.labelTextId);
}

void ReportSectionWriter::WriteName(const List& list, const Entry& entry) const {
  BeginLine(GetListStyle(list));
  if (ShowsCounts(list) && (list.flags & kShowApplied)) WriteCount(entry.item.applied);
  if (ShowsCounts(list) && (list.flags & kShowLinks)) WriteCount(entry.item.referenced);
  report_.WriteCode(TF_TAB);
  report_.WriteField("Name", entry.name);
}

// Writes the positions grouped by document, with record numbers that start anew in each document.
// For example, if the second document has 100 records before it, the places 5, 7 and 103 become
// the first path with the numbers 5 and 7, then the second path with the number 3.
void ReportSectionWriter::WriteRecordNumbers(const VDBDATAITEM& item) const {
  if (!data_.reportsRecords) return;
  std::string text, separator;
  const Documents::Document* named = nullptr;
  for (const uint32_t place : item.records) {
    const Documents::Document* document = tree_.documents.Find(place);
    // The path is written only when the document changes. `named` keeps its value if no document
    // is found for a place.
    if (document && document != std::exchange(named, document)) {
      if (!text.empty()) text += ", ";
      text += platform::MixedToRecordText(document->path.substr(sharedFolder_));
      separator = " ";
    }
    // A place that isn't a record contributes at most the path of its document.
    if (!Documents::IsRecord(place)) continue;
    text += separator + common::FormatPrintf(report_.GetString(msg::kRecordNumber),
                                             {document ? place - document->recordsBefore : place});
    separator = ", ";
  }
  if (text.empty()) return;
  report_.WriteCode(TF_NEW_LINE);
  report_.WriteString(item.overflow ? text + "..." : text);
}

}  // namespace validate
