#include "reader/view/files/filter_runs/imported_record_inserter.h"

#include "manager/infobase_rollback_api.h"
#include "reader/view/files/filter_runs/filter_smart_pointers.h"
#include "reader/view/files/filter_runs/strings.enu.h"
#include "uikit/base/locale_resources.h"

namespace reader {
namespace {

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

uint32_t CountRecords(tagTAVPAGE* page) {
  tagTAVCOUNT count{sizeof count};
  return Tav_GetCount(page, &count) == 0 ? count.partition : 0;
}

// Returns whether the first record on the page contains text or a picture. A new infobase has a single empty
// record.
bool IsFirstRecordFilled(tagTAVPAGE* page) {
  const auto noteContent = [](void* context, uint32_t token, uintptr_t, uintptr_t) {
    *static_cast<bool*>(context) |= token == TXR_TEXT || token == TXR_PICTURE;
    return 1;
  };
  bool isFilled = false;
  return Tav_ReadPageRecordsA(page, 0, 1, noteContent, &isFilled) == 0 && isFilled;
}

// Returns whether the text after the record `before` still belongs to the same chapter. This is the case if
// the next heading is below the highest level. The imported document must not start a new chapter there,
// because the next heading would become part of the new chapter.
bool IsInsideChapter(tagTAV* infobase, const std::optional<tagTAVID>& before) {
  constexpr const char* kAllHeadings = "[include:[toc,65535][heading]]";
  tagTAVPAGE* headings = nullptr;
  tagTAVBINDER* binder = nullptr;
  if (Tav_CreateBinderA(infobase, nullptr, 1, &kAllHeadings, &headings, &binder) != 0) return true;
  const std::unique_ptr<tagTAVBINDER, decltype(&Tav_DestroyBinder)> owner(binder, Tav_DestroyBinder);
  uint32_t next = 0, depth = 0;
  int32_t side = 1;
  if (before && Tav_FindRecordByID(headings, &*before, &next, &side) != 0) return true;
  if (side <= 0) ++next;
  tagTAVID level{};
  const auto takeLevel = [](void* context, uint32_t token, uintptr_t a, uintptr_t) {
    if (token == TXR_LEVEL_ID) *static_cast<tagTAVID*>(context) = *reinterpret_cast<const tagTAVID*>(a);
    return 1;
  };
  tagTAVCOUNT count{sizeof count};
  if (Tav_GetCount(headings, &count) != 0 || next >= count.view) return false;
  Tav_ReadPageRecordsA(headings, next, 1, takeLevel, &level);
  return Tav_GetLevelDepth(infobase, &level, &depth) != 0 || depth > 1;
}

// Returns the options for importing into an infobase, which depend on what it already contains.
std::string GetImportOptions(tagTAVPAGE* page, const std::optional<tagTAVID>& before) {
  const uint32_t records = CountRecords(page);
  if (records == 0 || (records == 1 && !IsFirstRecordFilled(page))) return {};
  // The first document that is imported into a new infobase determines the formats of its levels, even if the
  // user has already written a few words.
  if (records == 1) return "{Options:HasText=1}";
  return IsInsideChapter(Tav_GetBinderPageTav(page), before)
             ? "{Options:HasText=1;KeepLevels=1}"
             : "{Options:HasText=1;KeepLevels=1;JoinLevels=1}";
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

// Returns the record that contains the caret, after which the import is inserted. Returns nullopt if the
// caret is at the very start of the infobase. If the view shows only some records, returns the record even at
// the start of the view, because this may not be the start of the infobase.
std::optional<tagTAVID> RecordAtCaret(ZWND document) {
  const uint32_t record = Document_GetCaretRecord(document);
  const bool isAtStart = record == 0 && Document_GetCaretPos(document) == 0 &&
                         Document_GetViewRecords(document) == DOCUMENT_VIEW_ALL;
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
  Target target{page, RecordAtCaret(document)};
  tagTAV* const infobase = Tav_GetBinderPageTav(page);
  const std::string options = GetImportOptions(page, target.before);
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
