// What all query dialogs share: the search that runs while the user types, the history, the option boxes, and
// the way to their end. A control that a dialog lacks does no harm.
#pragma once

#include "controls/queries.h"
#include "controls/queries/dialog_component.h"
#include "controls/queries/history.h"
#include "controls/queries/live_search.h"
#include "uikit/dialog/zr_dialog.h"

namespace controls {

class SearchDialog : public uikit::CZRDialog, protected LiveSearch::Owner {
 public:
  // The library's code. A stored dialog takes the place of the resource.
  int32_t Run(const desk::StoredDialog* stored = nullptr);

 protected:
  SearchDialog(uint32_t dialogId, ZWND parent, tagQUERYDLGA& record, DialogComponent component,
               uint32_t searchOptions);

  // The query that the controls make up, for the component.
  virtual std::string GetQuery() = 0;
  virtual std::string GetOptions() { return {}; }
  // What the caller gets of it; none when that cannot be had.
  virtual std::optional<std::string> PrepareForCaller(const std::string& query) { return query; }
  virtual bool NeedsHits() const { return true; }
  virtual void OnAccepted() {}
  // The program has filled the controls from the history.
  virtual void OnRestored() {}
  virtual void ShowSearching(bool isSearching);

  void OnInitDialog() override;
  void OnDestroy() override;
  void OnCommand(int id, int code) override;
  void OnTimer(uintptr_t id) override;
  void OnOK() override { Accept(false); }
  void OnCancel() override;

  void OnFound(const LiveSearch::SearchResult&) override {}

  // Searches to the end, and closes the dialog unless something speaks against that.
  void Accept(bool appliesToAll);
  void SendHelp(uint32_t kind, const char* text = nullptr);
  // The user's last field, else the first.
  int CurrentField() const { return currentField_; }
  // The control whose command is being handled, for those that share a number.
  ZWND Sender() const { return sender_; }

  tagQUERYDLGA& record_;
  DialogComponent component_;
  LiveSearch search_;

 private:
  tagTAVBINDER* SearchedBinder() override { return component_.Binder(); }
  std::string ServerText() override;
  void RunLater(std::chrono::milliseconds delay) override;
  void HandleEvents() override;
  void OnStopped() override;

  void ShowOptionBoxes();
  void AcceptOrReject(const LiveSearch::SearchResult& result, bool appliesToAll);
  void ShowRejection(const std::string& reason);
  void WriteRecord(const std::string& query, bool appliesToAll);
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

// The text in the record's buffer, which need not end within it.
std::string_view GetQueryText(const tagQUERYDLGA& record);

}  // namespace controls
