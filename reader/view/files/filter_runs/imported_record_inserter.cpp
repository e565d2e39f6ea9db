#include "reader/view/files/filter_runs/imported_record_inserter.h"

#include <algorithm>

#include "controls/document_editing_api.h"
#include "filters/kit/import_target.h"
#include "manager/infobase_rollback_api.h"
#include "reader/view/files/filter_runs/filter_smart_pointers.h"
#include "reader/view/files/filter_runs/strings.enu.h"
#include "uikit/base/locale_resources.h"

namespace reader {
namespace {

constexpr const char* kAllRecords = "[include:[universe][fulltext]]";  // a query

// Suspends notifications about changes to the infobase. Otherwise, the panes would be updated for each
// imported record instead of once at the end.
class EventSuspender {
 public:
  explicit EventSuspender(tagTAV* infobase)
      : infobase_(infobase), previousState_(Tav_GetSuspendEvents(infobase)) {
    Tav_SetSuspendEvents(infobase, 1);
  }
  ~EventSuspender() { Tav_SetSuspendEvents(infobase_, previousState_); }
  EventSuspender(const EventSuspender&) = delete;
  EventSuspender& operator=(const EventSuspender&) = delete;

 private:
  tagTAV* infobase_;
  int32_t previousState_;
};

struct RecordSummary {
  bool hasContent = false;  // contains text or a picture
  tagTAVID level{};         // the level if the record is a heading
};

RecordSummary ReadRecord(tagTAVPAGE* page, uint32_t index) {
  const auto summarize = [](void* context, uint32_t token, uintptr_t a, uintptr_t) {
    auto& record = *static_cast<RecordSummary*>(context);
    record.hasContent |= token == TXR_TEXT || token == TXR_PICTURE;
    if (token == TXR_LEVEL_ID) record.level = *reinterpret_cast<const tagTAVID*>(a);
    return 1;
  };
  RecordSummary record;
  Tav_ReadPageRecordsA(page, index, 1, summarize, &record);
  return record;
}

// Returns the depth of a heading's level, counted from 1, or 0 for other records.
uint32_t GetDepth(tagTAV* infobase, const RecordSummary& record) {
  uint32_t depth = 0;
  return !IsNone(record.level) && Tav_GetLevelDepth(infobase, &record.level, &depth) == 0 ? depth : 0;
}

// A view of the infobase that doesn't depend on what the document window shows.
class TemporaryPage {
 public:
  TemporaryPage(tagTAV* infobase, const char* description) {
    if (Tav_CreateBinderA(infobase, nullptr, 1, &description, &page_, &binder_) != 0) page_ = nullptr;
  }
  ~TemporaryPage() {
    if (binder_) Tav_DestroyBinder(binder_);
  }
  TemporaryPage(const TemporaryPage&) = delete;
  TemporaryPage& operator=(const TemporaryPage&) = delete;

  tagTAVPAGE* Get() const { return page_; }

 private:
  tagTAVPAGE* page_ = nullptr;
  tagTAVBINDER* binder_ = nullptr;
};

// Returns the depth of the next heading after the record `before`, or 0 if there is none. Returns nothing if
// it can't be determined.
std::optional<uint32_t> FindNextHeadingDepth(tagTAV* infobase, const std::optional<tagTAVID>& before) {
  const TemporaryPage headings(infobase, "[include:[toc,65535][heading]]");
  uint32_t next = 0;
  int32_t side = 1;
  if (!headings.Get() || (before && Tav_FindRecordByID(headings.Get(), &*before, &next, &side) != 0))
    return std::nullopt;
  if (side <= 0) ++next;
  tagTAVCOUNT count{sizeof count};
  if (Tav_GetCount(headings.Get(), &count) != 0 || next >= count.view) return 0;
  const uint32_t depth = GetDepth(infobase, ReadRecord(headings.Get(), next));
  return depth > 0 ? std::optional(depth) : std::nullopt;
}

// Returns the depth of the heading directly above the imported document, or 0 if there is other text in
// between. Empty records don't count, because users often press Enter before they import something.
uint32_t FindHeadingDepthAbove(tagTAV* infobase, const std::optional<tagTAVID>& before) {
  if (!before) return 0;
  const TemporaryPage records(infobase, kAllRecords);
  uint32_t index = 0;
  int32_t isMissing = 0;
  if (!records.Get() || Tav_FindRecordByID(records.Get(), &*before, &index, &isMissing) != 0 || isMissing)
    return 0;
  RecordSummary record = ReadRecord(records.Get(), index);
  while (!record.hasContent && index > 0) record = ReadRecord(records.Get(), --index);
  return record.hasContent ? GetDepth(infobase, record) : 0;
}

// Where the headings of the last imported document were inserted. If the next document is inserted directly
// after it, its headings get the same levels.
struct LastImport {
  tagTAVID infobase{};
  tagTAVID lastRecord{};
  uint32_t headingDepth = 0;
};
LastImport& GetLastImport() {
  static LastImport last;
  return last;
}

// Returns the depth of the heading to which the imported document belongs, or 0 if it doesn't belong to one.
uint32_t FindOwnHeadingDepth(tagTAV* infobase, const std::optional<tagTAVID>& before) {
  const LastImport& last = GetLastImport();
  tagTAVID id{};
  const bool isNextImport =
      before && *before == last.lastRecord && Tav_GetID(infobase, &id) == 0 && id == last.infobase;
  return isNextImport ? last.headingDepth : FindHeadingDepthAbove(infobase, before);
}

// Returns the options for importing into an infobase, which depend on what it already contains. If
// `headingDepth` isn't 0, the document belongs to a heading with this depth, so its own headings get the
// levels below.
//
// If the text after the record `before` still belongs to the same chapter, the imported document must not
// start a new chapter on the same level. The next heading would become part of the new chapter.
std::string GetImportOptions(tagTAV* infobase, const std::optional<tagTAVID>& before, uint32_t headingDepth) {
  // The page of the document window can't be used. After a query for entire chapters, it counts chapters
  // instead of records, so a book with a single chapter would look like a new infobase.
  const TemporaryPage all(infobase, kAllRecords);
  tagTAVCOUNT count{sizeof count};
  const bool isCounted = all.Get() && Tav_GetCount(all.Get(), &count) == 0;
  if (isCounted && (count.view == 0 || (count.view == 1 && !ReadRecord(all.Get(), 0).hasContent))) return {};
  // The first document that is imported into a new infobase determines the formats of its levels, even if the
  // user has already written a few words.
  const bool isNew = isCounted && count.view == 1;
  const auto target = static_cast<int32_t>(isNew ? flt::ImportTarget::kFewWords : flt::ImportTarget::kText);
  const std::optional<uint32_t> nextDepth = FindNextHeadingDepth(infobase, before);
  const uint32_t firstDepth = std::max(headingDepth + 1, nextDepth.value_or(0));
  const bool joinsLevels = headingDepth > 0 || (!isNew && nextDepth && firstDepth == 1);
  return "{Options:Target=" + std::to_string(target) +
         ";Depth=" + std::to_string(joinsLevels ? firstDepth : 0) + "}";
}

struct Target {
  tagTAVPAGE* page;
  const std::optional<tagTAVID> before;
  tagTAVRECORD* record = nullptr;
  bool hasContent = false;
  std::optional<std::string> failure;  // message of the first error; later errors are only consequences of it
  int32_t result = 0;                  // result of the import session, a TFERR code

  // Creates the record if it doesn't exist yet, and returns false if this fails. Called only when text
  // arrives, so that a document that can't be read leaves the infobase unchanged.
  bool HasRecord() {
    uint32_t index = 0;
    return record ||
           (Tav_CreatePageRecord(page, before ? &*before : nullptr, nullptr, &record, &index) == 0 &&
            Tav_LockPageRecords(page, index, 1) == 0);
  }
  void Fail(const char* text) {
    if (!failure) failure = text;
  }
};

int TavView_ImportTxrProc(void* context, uint32_t token, uintptr_t a, uintptr_t b) {
  auto* target = static_cast<Target*>(context);
  if (!target->HasRecord() || Tav_WriteRecordA(target->record, token, a, b) != 0) {
    target->Fail(Tav_GetErrorA());
    return 0;
  }
  target->hasContent = true;
  return 1;
}

// Runs the import session. The filter may write text until the session is destroyed at the end of this
// function.
void Run(tagTOOLSESSION* tools, const char* options, tagTAV* infobase,
         const std::function<int32_t(tagFLTSESSION*)>& read, Target* target) {
  tagFLTSESSION* begun = nullptr;
  if (TavFlt_BeginImportSessionA(tools, options, infobase, TavView_ImportTxrProc, target, &begun) != 0)
    return target->Fail(TavFlt_GetErrorA());
  const FilterSession session(begun);
  target->result = read(begun);
  if (target->result == 0) target->result = TavFlt_CloseOutputFile(begun);
  if (target->result != 0 && target->result != TFERR_CANCELLED) target->Fail(TavFlt_GetErrorA());
}

// Returns the record after which the import is inserted. This is the record that contains the caret. If the
// import replaces records that the user has just deleted, it is the one before them. Returns nullopt if the
// import becomes the start of the infobase. If the view shows only some records, returns the record even at
// the start of the view, because this may not be the start of the infobase.
std::optional<tagTAVID> FindRecordBeforeImport(ZWND document, bool replacesRecords) {
  uint32_t record = Document_GetCaretRecord(document);
  const bool isAtStart = record == 0 && Document_GetCaretPos(document) == 0 &&
                         Document_GetViewRecords(document) == DOCUMENT_VIEW_ALL;
  if (replacesRecords && record > 0) --record;
  tagTAVID id;
  if (isAtStart || Tav_GetRecordID(Document_GetBinderPage(document), record, &id) != 0) return std::nullopt;
  return id;
}

// Returns nullopt if the view doesn't show this record at the moment.
std::optional<uint32_t> FindInView(ZWND document, const tagTAVID& id) {
  uint32_t index = 0;
  int32_t isMissing = 0;
  if (Tav_FindRecordByID(Document_GetBinderPage(document), &id, &index, &isMissing) != 0 || isMissing)
    return std::nullopt;
  return index;
}

}  // namespace

ImportedRecordInserter ImportRecords(tagTOOLSESSION* tools, ZWND document,
                                     const std::function<int32_t(tagFLTSESSION*)>& readRecords) {
  tagTAVPAGE* page = Document_GetBinderPage(document);
  const EventSuspender suspender(Tav_GetBinderPageTav(page));
  tagTAV* const infobase = Tav_GetBinderPageTav(page);
  // The new version of a chapter gets the place and the level of the old one.
  RecordSummary deleted;
  const bool replacesRecords = Document_GetViewRecords(document) == DOCUMENT_VIEW_ALL &&
                               Document_FollowsDeletedRecords(document, &deleted.level);
  Target target{page, FindRecordBeforeImport(document, replacesRecords)};
  const uint32_t deletedDepth = GetDepth(infobase, deleted);
  const uint32_t headingDepth =
      deletedDepth > 0 ? deletedDepth - 1 : FindOwnHeadingDepth(infobase, target.before);
  const std::string options = GetImportOptions(infobase, target.before, headingDepth);
  const bool wasSaved = !Tav_IsModified(infobase);
  Run(tools, options.c_str(), infobase, readRecords, &target);
  if (!target.record) {
    // The import may have added styles before it failed. As long as they aren't saved, nobody else can import
    // a document with the same styles. So discard them.
    if (target.failure && wasSaved) Tav_Rollback(infobase);
    return {target.failure, {}, {}};
  }
  tagTAVID last;
  const bool isStored = Tav_CloseRecord(target.record, &last) == 0;
  // If the import has failed because other users have the infobase open, don't keep a part of the document.
  // The user can import it later, when nobody else has the infobase open.
  if (target.result == TFERR_IN_USE && wasSaved && Tav_Rollback(infobase) == 0)
    return {target.failure, {}, {}};
  if (!isStored || (!target.hasContent && Tav_DestroyPageRecord(page, &last) != 0))
    target.Fail(Tav_GetErrorA());
  const bool hasArrived = isStored && target.hasContent;
  if (target.failure && hasArrived)
    *target.failure += std::string("\n\n") + uikit::FastString(msg::kRemainsAreStored);
  if (hasArrived) {
    GetLastImport() = {.lastRecord = last, .headingDepth = headingDepth};
    Tav_GetID(infobase, &GetLastImport().infobase);
  }
  return {target.failure, target.before, hasArrived ? std::optional(last) : std::nullopt};
}

void ShowImportedRecords(ZWND document, const ImportedRecordInserter& imported) {
  if (!imported.last) return;
  // Clears the undo list. It contains only changes that were made before the import, so it can't be used to
  // undo the import itself.
  Document_SetUndoLevels(document, Document_SetUndoLevels(document, 0));
  if (!FindInView(document, *imported.last)) Document_SetViewRecords(document, DOCUMENT_VIEW_ALL);
  const std::optional<uint32_t> before =
      imported.before ? FindInView(document, *imported.before) : std::nullopt;
  tagDOCUMENTVIEWPOS place{.topRecord = *imported.last,
                           .caretRecord = *imported.last,
                           .caretOffset = DOCUMENT_END,
                           .anchorRecord = *imported.last,
                           .anchorOffset = DOCUMENT_END};
  Tav_GetRecordID(Document_GetBinderPage(document), before ? *before + 1 : 0, &place.topRecord);
  Document_SetViewPos(document, &place);
}

}  // namespace reader
