// The records of a page as rows of lines. Only those that were asked for lately are kept. A change of the
// page only marks them as stale: they stay as they are until `Update`.
#pragma once

#include <compare>
#include <functional>
#include <map>
#include <memory>
#include <string>

#include "controls/rows/line.h"
#include "controls/rows/page_watch.h"

namespace controls {

struct LinePosition {
  uint32_t record = 0, line = 0;
  auto operator<=>(const LinePosition&) const = default;
};

class PageRows {
 public:
  // Asked again and again while the page is sorted: false leaves page and settings as they were.
  using ProgressCallback = std::function<bool()>;
  // What has happened since the last update.
  enum class Change { kNone, kRows, kReset };

  virtual ~PageRows() = default;

  // Null unbinds, and so does a failure, which is thrown.
  void Bind(tagTAVPAGE* page);
  tagTAVPAGE* Page() const { return pageWatch_.Page(); }
  tagTAV* Infobase() const { return pageWatch_.Infobase(); }
  // With which the page must be made.
  virtual std::string Description() const = 0;

  // Called whenever the rows become stale, from inside the call that changes the page. It must not read them.
  void SetStaleListener(std::function<void()> listener) { listener_ = std::move(listener); }
  void MarkStale(Change change = Change::kRows);
  // A page that can't be counted has no rows.
  Change Update();

  uint32_t Count() const { return count_; }
  // A record that can't be read is one line that says so.
  std::shared_ptr<const Row> GetRow(uint32_t record);
  // Moves by so many lines, as far as there are any, and answers by how many.
  int32_t MoveByLines(LinePosition* position, int32_t lines);

 protected:
  // Gives the page the description for settings that have just changed. When it refuses, they are put back.
  template <class Settings>
  void ChangeSettings(Settings* settings, Settings newSettings, Change change,
                      const ProgressCallback& progress = {}) {
    std::swap(*settings, newSettings);
    try {
      UpdatePageDescription(progress);
    } catch (...) {
      *settings = newSettings;
      throw;
    }
    MarkStale(change);
  }

  void UpdatePageDescription(ProgressCallback progress = {});
  virtual Row Read(uint32_t record) = 0;
  virtual Line MakeTextLine(std::string text) const = 0;
  // After `Bind` has taken or lost a page.
  virtual void OnBound() {}
  // How much changes for the reader when the page shows another query.
  virtual Change GetQueryChange() const { return Change::kRows; }
  // False leaves a page that was just bound without rows, until something changes.
  virtual bool ShowsImmediately() const { return true; }

 private:
  void OnPageEvent(uint32_t event, uint32_t count);
  Row ReadRowOrError(uint32_t record);

  PageWatch pageWatch_{std::bind_front(&PageRows::OnPageEvent, this)};
  // A page hears nothing of the records that it does not show, though they give its own their arrows, counts
  // and headings. This one shows all.
  PageWatch allRecordsWatch_{[this](uint32_t, uint32_t) { MarkStale(); }};
  std::function<void()> listener_;
  Change pendingChange_ = Change::kNone;
  bool areRowsWithheld_ = false;  // see ShowsAtOnce
  uint32_t count_ = 0;
  std::map<uint32_t, std::shared_ptr<const Row>> rows_;
};

}  // namespace controls
