// The base class of all query dialogs. It searches while the user is typing, and handles the history, the
// check boxes for options, and the buttons that close the dialog. A dialog doesn't need to have all of these
// controls.
#pragma once

#include "controls/queries.h"
#include "controls/queries/live_search.h"
#include "controls/queries/loaded_query_plugin.h"
#include "controls/queries/query_history.h"
#include "uikit/dialog/base_dialog.h"

namespace controls {

class SearchDialog : public uikit::CZRDialog, protected LiveSearch::Owner {
 public:
  // Shows the dialog and returns a ZRCTRL_ code. If `stored` is given, the dialog is created from it instead
  // of from a resource.
  int32_t Run(const desk::StoredDialog* stored = nullptr);

 protected:
  SearchDialog(uint32_t dialogId, ZWND parent, tagQUERYDLGA& parameters, LoadedQueryPlugin component,
               uint32_t searchOptions);

  // Returns the query that the user has entered, in the syntax of the query component.
  virtual std::string GetQuery() = 0;
  virtual std::string GetOptions() { return {}; }
  // Converts an accepted query to the form that the caller of the dialog needs, or returns nullopt if that
  // isn't possible.
  virtual std::optional<std::string> PrepareQueryForCaller(const std::string& query) { return query; }
  // Explains why the user can't close the dialog with this query. Returns an empty string if the query can be
  // accepted.
  virtual std::string GetRejectionReason(const LiveSearch::SearchResult& result);
  virtual void OnAccepted() {}
  // Called after the controls have been filled from the history.
  virtual void OnRestored() {}
  virtual void ShowSearching(bool isSearching);

  void OnInitDialog() override;
  void OnDestroy() override;
  void OnCommand(int id, int code) override;
  void OnTimer(uintptr_t id) override;
  void OnOK() override { Accept(false); }
  void OnCancel() override;

  void OnSearchFinished(const LiveSearch::SearchResult&) override {}

  // Waits for the result of the search, and closes the dialog if the query can be accepted. If the query is
  // rejected, a message tells the user why.
  void Accept(bool appliesToAll);
  void SendHelp(uint32_t kind, const char* text = nullptr);
  // The field that last had the focus. Initially, this is the first field.
  int CurrentField() const { return currentField_; }
  // The control whose command is being handled. Several buttons may have the same ID, so the ID alone doesn't
  // tell which of them was clicked.
  ZWND CommandSender() const { return sender_; }

  tagQUERYDLGA& parameters_;
  LoadedQueryPlugin component_;
  LiveSearch search_;

 private:
  tagTAVBINDER* SearchedBinder() override { return component_.Binder(); }
  std::string ServerText() override;
  void ScheduleSearch(std::chrono::milliseconds delay) override;
  void ProcessWindowEvents() override;
  void OnSearchStopped() override;

  void ShowOptionBoxes();
  void AcceptOrReject(const LiveSearch::SearchResult& result, bool appliesToAll);
  void ShowRejection(const std::string& reason);
  void StoreDialogResults(const std::string& query, bool appliesToAll);
  void EndWithResult(int32_t result);
  Snapshot TakeSnapshot() const;
  void Restore(const Snapshot* snapshot);
  void EnableHistoryButtons();

  HistoryCursor history_;
  std::optional<int32_t> result_;
  int currentField_ = 0;
  ZWND sender_ = nullptr;
  bool showsSearching_ = false;
};

// Returns the text in `parameters.query`. This buffer doesn't need to have a terminating zero.
std::string_view GetQueryText(const tagQUERYDLGA& parameters);

}  // namespace controls
