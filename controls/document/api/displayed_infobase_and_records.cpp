// Exported functions that set and read what a document window shows: infobase, page, records and stored text.
#include "controls/document/api/exception_safe_api_wrappers.h"
#include "controls/document/editor/record_serialization.h"
#include "controls/document/text/record_to_token_converter.h"
#include "controls/document/view/record_reader.h"
#include "platform/desk/desktop.h"

using namespace document;

namespace {

// Changed records are written to the infobase when the host has called `Document_Idle` more often than this
// without receiving a message in between.
constexpr uint32_t kIdleCallsBeforeWriting = 5;

// Stores the manager's error text, but returns the TAV_ code unchanged instead of converting it to a ZRCTRL_
// code.
int32_t StoreManagerError(int32_t code) {
  // Recording and returning the code in one step lets callers wrap a Tav_ call directly, either to
  // return its code or to hand it on to CheckLibraryCode().
  controls::Ctl_SetManagerError(code);
  return code;
}

}  // namespace

void Document_SetEventHandler(ZWND window, DOCUMENTEVENTPROC proc, void* user) {
  CallDocument(window, [&](DocumentWindow& document) { document.SetHost(proc, user); });
}

void Document_GetEventHandler(ZWND window, DOCUMENTEVENTPROC* proc, void** user) {
  CallDocument(window, [&](DocumentWindow& document) { document.GetHost(proc, user); });
}

// Does nothing; the window argument isn't used.
void Document_Dump(ZWND) {}

// Binds the window to an infobase without a page.
int32_t Document_SetInfobase(ZWND window, tagTAV* infobase) {
  return UpdateView(window, [&](DocumentWindow& document) { document.Bind(infobase, nullptr); });
}

tagTAV* Document_GetInfobase(ZWND window) {
  return GetFromDocument(
      window, [](DocumentWindow& document) { return document.GetInfobaseConnection().Infobase(); });
}

int32_t Document_SetBinderPage(ZWND window, tagTAVPAGE* page) {
  return UpdateView(window, [&](DocumentWindow& document) {
    // The infobase is derived from the page, so the two can't disagree. A null page binds neither,
    // and the check keeps null from being passed to Tav_GetBinderPageTav().
    document.Bind(page ? Tav_GetBinderPageTav(page) : nullptr, page);
  });
}

tagTAVPAGE* Document_GetBinderPage(ZWND window) {
  return GetFromDocument(window,
                         [](DocumentWindow& document) { return document.GetInfobaseConnection().Page(); });
}

// Returns the size needed for the full description with its terminating zero, even if less was
// copied. A host can therefore call it with a null buffer first and allocate the result.
uint32_t Document_GetBinderPageDescriptionA(ZWND window, uint32_t size, char* buffer) {
  return GetFromDocument(window, [&](DocumentWindow& document) {
    const std::string description = MakePageDescription(document.GetInfobaseConnection().ViewMode());
    // copy() returns the number of characters copied, which is where the terminating zero belongs.
    // With a size of 4, three characters and the zero are written. The check for 0 keeps size - 1
    // from wrapping around.
    if (buffer && size > 0) buffer[description.copy(buffer, size - 1)] = 0;
    return static_cast<uint32_t>(description.size() + 1);
  });
}

uint32_t Document_GetViewRecords(ZWND window) {
  return GetFromDocument(
      window, [](DocumentWindow& document) { return document.GetInfobaseConnection().ViewMode(); });
}

int32_t Document_SetViewRecords(ZWND window, uint32_t mode) {
  return UpdateView(window, [&](DocumentWindow& document) {
    // The mode is changed inside a callback of the undo steps, so that they take part both before
    // and after the change.
    document.GetEditor().GetUndoSteps().KeepDuringViewChange(
        [&] { document.GetInfobaseConnection().SetViewMode(mode); });
  });
}

int32_t Document_Refresh(ZWND window) {
  return UpdateView(window, [](DocumentWindow& document) {
    tagTAV* const infobase = document.GetInfobaseConnection().Infobase();
    // The error text is stored before the code is checked, so it's already available if the check
    // reports a failure. Without an infobase there is nothing to refresh.
    if (infobase) controls::CheckLibraryCode(StoreManagerError(Tav_RefreshInfobase(infobase)));
  });
}

// Returns true as long as DoIdleWork() reports work, and false otherwise, even if records are
// written in this call.
int32_t Document_Idle(ZWND window, uint32_t count) {
  return GetFromDocument(window, [&](DocumentWindow& document) {
    if (document.DoIdleWork()) return true;
    // Writing waits until no other idle work is left. A count of 5 doesn't trigger it yet, but 6
    // does.
    if (count > kIdleCallsBeforeWriting) document.WriteInIdle();
    return false;
  });
}

// Without a page the result is 0, even if the window shows a single record that came from
// Document_SetTxr().
uint32_t Document_GetRecordCount(ZWND window) {
  return GetFromDocument(
      window, [](DocumentViewModel& view) { return view.Records().Page() ? view.Records().Count() : 0; });
}

int32_t Document_GetRecordID(ZWND window, uint32_t index, tagTAVID* id) {
  return CallDocument(window, [&](DocumentWindow& document) {
    // The TAV_ code itself is returned to the host, unlike in Document_FindRecordByID(), which
    // passes its code to Check().
    return StoreManagerError(Tav_GetRecordID(GetRequiredPage(document), index, id));
  });
}

int32_t Document_FindRecordByID(ZWND window, const tagTAVID* id, uint32_t* index, int32_t* flag) {
  return CallDocument(window, [&](DocumentWindow& document) {
    controls::Check(Tav_FindRecordByID(GetRequiredPage(document), id, index, flag));
  });
}

// Looks only at the record in which the selection starts, even if the selection covers several.
int32_t Document_IsRecordDirty(ZWND window) {
  return GetFromDocument(window, [](DocumentViewModel& view) {
    return view.Records().Get(view.GetSelection().start.record).IsDirty();
  });
}

int32_t Document_SetTxr(ZWND window, tagTAVREAD* reader) {
  return UpdateView(window, [&](DocumentWindow& document) {
    // Pending changes have to be written while the old page is still bound, so this comes before
    // UnbindPage().
    document.GetEditor().GetRecordWriter().Flush();
    // Reading comes before unbinding, so if it throws, the window is still bound to its page.
    Record record = ReadStoredText(reader);
    document.GetInfobaseConnection().UnbindPage();
    document.GetView().ShowSingleRecord(std::move(record));
  });
}

int32_t Document_GetTxr(ZWND window, tagTAVWRITE* writer) {
  return CallDocument(window, [&](DocumentWindow& document) {
    LoadedRecords& records = document.GetView().Records();
    // Takes the first loaded record, whether it belongs to a page or is the window's own. The
    // steps below work on this copy.
    const Record record = records.GetRecordCopy(records.Loaded().begin()->first);
    CheckReadable(record);
    document.SaveObjects(record);
    WriteTxr([&](TokenSink& sink) { WriteStoredTokens(record, sink); }, writer);
    // Only a window without a page has its own record, at index 0, and the writer now holds its
    // content. Records of a page keep their flags, since nothing was written to the infobase here.
    // Clearing comes last, so a failure while writing leaves the flags set.
    if (LoadedRecord* const own = records.Page() ? nullptr : records.Find(0))
      own->isModified = own->hasChangedObjects = false;
  });
}

// Sends the selected part of each record to the host's function as tokens. For an empty selection
// the function isn't called at all, not even for the end token.
int32_t Document_GetSelectionTxr(ZWND window, TXRPROC proc, void* user) {
  return CallDocument(window, [&](DocumentViewModel& view) -> int32_t {
    if (view.GetSelection().IsEmpty()) return ZRCTRL_OK;
    const desk::WaitCursor wait;
    TokenSink sink(proc, user);
    ForEachSelectedRecord(view.Records(), view.GetSelection(),
                          [&](const Record& record, const SelectedPart& part) {
                            WriteTokenRange(record, part.from, part.to, sink);
                            // The host's function may refuse further data or destroy the window,
                            // and either one must stop the loop before it touches another record.
                            return !sink.IsRefused() && desk::Wnd_Exists(window);
                          });
    // From here on only the local sink is used, because the window and its view may be gone by
    // now.
    sink.Send(kTokenEnd);
    // Gives 1 if the host refused data and 0 otherwise.
    return sink.IsRefused();
  });
}
