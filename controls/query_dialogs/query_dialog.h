// The dialog for queries in the query language, with a word list, a query map and the number of hits. The
// dialogs for links and query templates are derived from it.
#pragma once

#include "controls/query_dialogs/search_dialog.h"
#include "controls/query_dialogs/word_completer.h"
#include "platform/desk/loop.h"

namespace controls {

class QueryDialog : public SearchDialog {
 public:
  // `query` is the initial text of the first field, without the prefix that names a query component.
  QueryDialog(uint32_t dialogId, ZWND parent, tagQUERYDLGA& parameters, LoadedQueryPlugin component,
              std::string query);

 protected:
  std::string GetQuery() override;
  virtual FieldContext GetFieldContext(int) { return {}; }

  bool UpdateData(bool save) override;
  void OnInitDialog() override;
  void OnDestroy() override;
  void OnCommand(int id, int code) override;
  void OnOK() override;
  void OnHelp(int) override { SendHelp(QUERYDLG_QUERY); }
  void OnSearchFinished(const LiveSearch::SearchResult& found) override;
  intptr_t OnMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  // The word list reads from the component's infobase. Stop it before another infobase is used, and start it
  // again afterward.
  void StartWordList();
  void StopWordList() { wordHelper_.reset(); }

 private:
  void OnRestored() override;
  void ShowSearching(bool isSearching) override;

  bool FilterKey(ZWND target, desk::Keystroke stroke);
  void AcceptUnlessCompleting(bool appliesToAll);
  std::string GetHitCountText() const;

  std::string firstQuery_, hitsFormat_, status_;
  tagTAVID partition_{};
  std::optional<WordCompleter> wordHelper_;
  desk::Subscription keyFilter_, mouseFilter_;
};

// Returns the component that the prefix of `query` names. If there is no prefix, uses the one in
// `parameters`, or else the advanced query component.
LoadedQueryPlugin ComponentFor(std::string_view query, const tagQUERYDLGA& parameters);
// Connects the component to the binder in `parameters`. Throws if this binder is null.
LoadedQueryPlugin ConnectToBinder(LoadedQueryPlugin component, const tagQUERYDLGA& parameters);

// For exported functions that have a parameter for each value: `MakeDialogParameters` combines them in a
// struct, and `StoreIfNotNull` copies the results back.
tagQUERYDLGA MakeDialogParameters(tagTAVBINDER* binder, tagQUERYHISTORY* history, char* query, uint32_t size,
                                  const int32_t* checkedBranches, const int32_t* applyToAll);
template <class Value>
void StoreIfNotNull(Value* target, const Value& value) {
  if (target) *target = value;
}

}  // namespace controls
