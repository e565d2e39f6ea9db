/*
 * Runs the query dialogs for links and end notes, and writes the result into the caller's
 * `LinkData`. Both paths update the index, decode the stored query, run the dialog on a
 * `QueryRequest` and compare the result with the old query. `LinkData` is only changed after the
 * user has accepted, so a cancelled or failed dialog leaves it as it was. If the query is still
 * the same, the stored form is kept. A link receives the query as the dialog returns it, but an
 * end note's query must first be encoded.
 */
#include "reader/editing/commands/query_link_dialogs.h"

#include "dialogs/links/linked_infobase_lookup.h"
#include "dialogs/links/popup_size.h"
#include "platform/code_page.h"
#include "query/conversion/query_plugin_prefix.h"
#include "reader/editing/commands/active_document_lookup.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/popups/strings.enu.h"
#include "uikit/base/locale_resources.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using common::LinkData;
using common::LinkType;

constexpr size_t kExtraSpace = 4096;

LinkDialogResult Fail(uint32_t text, uikit::Inserts inserts = {}) {
  uikit::Brevio_Error(text, inserts);
  return LinkDialogResult::kFailed;
}

// Returns the query as the user has typed it, or an empty string if the stored query is damaged.
std::string GetTypedQuery(const tagTAVVIEW& view, const std::string& stored) {
  return DecodeQuery(view.infobase.get(), stored, view.version < kCurrentQuerySyntax).value_or("");
}

// The encoded size isn't known in advance, so the buffer doubles until the result fits: 4096,
// 8192, 16384 bytes and so on. `size` passes in the capacity and is then used as the length of the
// result. Any error other than a buffer that is too small ends the loop with nullopt.
std::optional<std::string> Encode(tagTAV* infobase, const std::string& typed) {
  for (size_t room = kExtraSpace;; room *= 2) {
    std::string stored(room, '\0');
    auto size = static_cast<uint32_t>(room);
    const int32_t result = Query_EncodeA(infobase, typed.c_str(), stored.data(), &size);
    if (result == QUERY_OK) return stored.substr(0, size);
    if (result != QUERY_BUFFER_TOO_SMALL) return std::nullopt;
  }
}

// The parameters of a query dialog, and the buffer for the query text. A query can begin with a prefix that
// names the component that interprets the query. The dialog returns the edited query without this prefix.
// `Query` adds the prefix again, unless it names the default component.
class QueryRequest {
 public:
  // `record` points into `buffer_` and `component_`, so a copied request would still refer to the
  // strings of the original. The extra space is room for the user's edits: a query of 100
  // characters gets a buffer of 4196 bytes. An empty query uses the view's component, if it has
  // one.
  QueryRequest(const tagTAVVIEW& view, const std::string& query, uint32_t flags)
      : buffer_(query + std::string(kExtraSpace, '\0')),
        component_(query.empty() && !view.advancedComponent.empty() ? view.advancedComponent
                                                                    : query::SplitPrefix(query).component) {
    record = {.history = view.advancedHistory.get(),
              .component = component_.c_str(),
              .font = GetInfobaseFont(view),
              .flags = flags,
              .query = buffer_.data(),
              .querySize = static_cast<uint32_t>(buffer_.size()),
              .queryLength = static_cast<uint32_t>(query.size())};
  }

  // Uses the length in `record`, not the first zero, to find the end of the query in the buffer.
  std::string Query() const {
    const bool isDefault = platform::EqualNoCase(component_, query::kAdvancedComponent);
    return (isDefault ? "" : query::MakePrefix(component_)) + buffer_.substr(0, record.queryLength);
  }

  tagQUERYDLGA record;

 private:
  std::string buffer_, component_;
};

// Cancelling is tested first, so that callers can tell it apart from an error.
LinkDialogResult ToDialogResult(int32_t result) {
  if (result == ZRCTRL_CANCELLED) return LinkDialogResult::kCancelled;
  return ControlSucceeded(result) ? LinkDialogResult::kAccepted : LinkDialogResult::kFailed;
}

bool IsSameQuery(std::string_view a, std::string_view b) {
  return query::SplitPrefix(a).query == query::SplitPrefix(b).query;
}

}  // namespace

LinkDialogResult AskForQueryLink(const tagTAVVIEW& view, LinkData* data) {
  if (TavView_UpdateIndex(TavView_GetViewData(view.window)) != 0) return LinkDialogResult::kFailed;
  const std::string typed = GetTypedQuery(view, data->query);
  // If the stored query can't be decoded, `typed` is empty and the dialog starts without a query
  // instead of with the damaged one.
  QueryRequest request(view, typed.empty() ? "" : data->query, QUERYDLG_HITS_ONLY);
  tagTAV* const infobase = view.infobase.get();
  char path[QUERYDLG_PATH_SIZE] = "";
  // If the linked infobase isn't found, the dialog shows the stored locator instead. The copy
  // leaves out the last byte, so the path keeps its terminating zero.
  const std::string found = dialogs::FindLinkedInfobase(infobase, data->locator);
  (found.empty() ? data->locator : found).copy(path, sizeof path - 1);
  request.record.hitsOnly = data->showsOnlyHits;
  request.record.infobaseId = view.infobaseId;
  request.record.infobasePath = path;
  const LinkDialogResult outcome =
      ToDialogResult(Query_LinkDialogExA(Frame_GetWindow(), infobase, &request.record));
  if (outcome != LinkDialogResult::kAccepted) return outcome;

  const std::string locator = dialogs::GetLocatorForLink(infobase, path);
  // This comparison needs the old locator, so it must come before the assignment below. The query
  // is also replaced if only the target has changed, or if there was no readable query before.
  if (typed.empty() || data->locator != locator || !IsSameQuery(GetTypedQuery(view, request.Query()), typed))
    data->query = request.Query();
  data->showsOnlyHits = request.record.hitsOnly != 0;
  if (data->locator != locator) {
    // An empty locator means that the link leads to the infobase that contains it. Such a link
    // needs no infobase ID.
    const bool isOwn = locator.empty();
    data->type = isOwn ? LinkType::kQuery : LinkType::kInterQuery;
    data->infobaseId = isOwn ? tagTAVID{} : request.record.infobaseId;
    data->locator = locator;
  }
  return outcome;
}

LinkDialogResult AskForEndNote(const tagTAVVIEW& view, LinkData* data) {
  if (TavView_UpdateIndex(TavView_GetViewData(view.window)) != 0) return LinkDialogResult::kFailed;
  tagTAV* infobase = view.infobase.get();
  const std::string typed = GetTypedQuery(view, data->query);
  QueryRequest request(view, typed, 0);
  tagQUERYDLGA& record = request.record;
  if (Tav_CreateBinderA(infobase, nullptr, 0, nullptr, nullptr, &record.binder) != TAV_OK)
    return Fail(msg::kCannotAskEndNoteQuery, {Tav_GetErrorA()});
  record.width = Frame_GetQueryDialogSize().width;
  record.height = Frame_GetQueryDialogSize().height;
  const LinkDialogResult outcome = ToDialogResult(Query_DialogExA(Frame_GetWindow(), &record));
  // The size is stored before the outcome is checked, so it is remembered even if the user
  // cancels.
  Frame_SetQueryDialogSize({record.width, record.height});
  Tav_DestroyBinder(record.binder);
  if (outcome != LinkDialogResult::kAccepted || (!typed.empty() && IsSameQuery(request.Query(), typed)))
    return outcome;

  const std::optional<std::string> stored = Encode(infobase, request.Query());
  if (!stored) return Fail(msg::kCannotStoreEndNoteQuery);
  // Only an end note that still has its default values gets the default size and title. The test
  // must come before the query is stored, because the note would no longer equal the default
  // afterwards.
  if (const bool isNew = *data == LinkData{.type = LinkType::kEndNote}; isNew) {
    constexpr dialogs::PopupSize kSize;
    data->width = kSize.width;
    data->height = kSize.height;
    data->text = uikit::FastString(msg::kEndNote);
  }
  data->query = *stored;
  return outcome;
}

}  // namespace reader
