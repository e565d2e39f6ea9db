// A query as a step in the history. The step can be repeated, and undone with Go Back.
#include <utility>

#include "reader/shell/extension_notifications.h"
#include "reader/view/keyboard_input_routing.h"
#include "reader/view/links/link.h"
#include "reader/view/links/strings.enu.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

class CQuery : public CLink {
 public:
  // If `run` is false, a dialog has already run this query, and the view's binder contains the results.
  CQuery(ZWND view, Query query, bool run) : CLink(view), query_(std::move(query)), run_(run) {}

  bool Execute() override {
    if (query_.text.empty() && ShowsHitsOnly(GetDocumentWindow(source_)))
      TavView_ViewRecords(source_, kViewAllRecords);
    if (TavView_Query(source_, query_.text, query_.type, std::exchange(run_, true), true, &count_))
      return true;
    // Clearing the query isn't an error, although an empty query finds nothing.
    if (!query_.text.empty() || !TavView_GetLastQuery(source_).value_or(Query{}).text.empty()) return false;
    uikit::Brevio_SetError({});
    return true;
  }

  std::optional<Description> DescribeForHistory() const override {
    return Description{msg::kQuery, query_.text};
  }
  std::optional<CViewState> SaveStateBefore() const override { return CViewState::SaveWithQuery(source_); }

  const tagTAVCOUNT& Count() const { return count_; }

 private:
  Query query_;
  bool run_;
  tagTAVCOUNT count_{.size = sizeof(tagTAVCOUNT)};
};

}  // namespace

bool TavView_DoQuery(ZWND view, const std::string& text, QueryType type, bool run, bool addHistory,
                     tagTAVCOUNT* count) {
  Query query{text, type};
  if (!ClosePopups()) return false;
  if (!ExtMgr_FirePreQueryChange(view, &query.text, &query.type)) {
    if (const std::optional<Query> last = run ? std::nullopt : TavView_GetLastQuery(view))
      TavView_Query(view, last->text, last->type, true, false, count);
    uikit::Brevio_SetError({});
    return false;
  }
  if (!TavView_GetTav(view)) return false;
  if (!query.text.empty()) OnSearched(view);

  // If an extension has changed the query, it must be run again, even if a dialog has already run the
  // original one.
  const auto step = std::make_shared<CQuery>(view, query, run || query.text != text);
  if (!(addHistory ? TavView_DoLink(step) : step->Execute())) return false;
  if (count) *count = step->Count();
  ExtMgr_FirePostQueryChange(view, query.text, query.type);
  return true;
}

bool TavView_ClearQuery(ZWND view, bool addHistory) {
  return TavView_RunQuery(view, "", kAdvancedQuery, addHistory);
}

}  // namespace reader
