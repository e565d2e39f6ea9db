// The records of a page (one view of the results of a query), each as a row of one or more lines. Only the
// rows around the last requested one are kept in memory. When the page changes, the rows are marked as stale,
// but they stay the same until `Update` is called.
#pragma once

#include <compare>
#include <functional>
#include <map>
#include <memory>
#include <string>

#include "controls/rows/contents_or_hit_line.h"
#include "controls/rows/search_result_change_listener.h"

namespace controls {

struct LinePosition {
  uint32_t record = 0, line = 0;
  auto operator<=>(const LinePosition&) const = default;
};

class RecordRowCache {
 public:
  // Called repeatedly while the page is being sorted. If it returns false, sorting stops, and the page and
  // the settings stay as they were.
  using ProgressCallback = std::function<bool()>;
  // What has changed since the last update. After kRows, a window keeps showing the same records if they
  // still exist; after kReset, it starts at the first one.
  enum class Change { kNone, kRows, kReset };

  virtual ~RecordRowCache() = default;

  // Attaches this object to a page, or detaches it if `page` is null. If this fails, the function throws and
  // no page is attached.
  void BindPage(tagTAVPAGE* page);
  tagTAVPAGE* Page() const { return pageWatch_.Page(); }
  tagTAV* Infobase() const { return pageWatch_.Infobase(); }
  // Returns the page description for the current settings. It tells the manager which records the page
  // contains, and which parts of them. The host creates the page with this description.
  virtual std::string Description() const = 0;

  // The listener is called whenever the rows become stale. It must not read the rows, because the function
  // that changes the page is still running.
  void SetStaleListener(std::function<void()> listener) { listener_ = std::move(listener); }
  void MarkStale(Change change = Change::kRows);
  // Discards stale rows and returns what has changed. If the number of records can't be read, there are no
  // rows afterward.
  Change Update();

  uint32_t Count() const { return count_; }
  // Returns the lines of a record. If the record can't be read, there is a single line with an error message.
  std::shared_ptr<const Row> GetRow(uint32_t record);
  // Moves the position by this number of lines, or as far as the first or the last line. Returns by how many
  // lines it has moved.
  int32_t MoveByLines(LinePosition* position, int32_t lineCount);

 protected:
  // Replaces the settings and changes the description of the page accordingly. If the page rejects the
  // description, the old settings are restored.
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
  virtual ContentsOrHitLine MakeTextLine(std::string text) const = 0;
  // Called after a page has been attached or detached.
  virtual void OnBound() {}
  // Returns the kind of change that a new query causes.
  virtual Change GetQueryChange() const { return Change::kRows; }
  // Reports whether the rows are shown as soon as a page has been attached. Otherwise, they remain hidden
  // until the page or a setting changes for the first time.
  virtual bool ShowsImmediately() const { return true; }

 private:
  void OnPageEvent(uint32_t event, uint32_t count);
  Row ReadRowOrError(uint32_t record);

  SearchResultChangeListener pageWatch_{std::bind_front(&RecordRowCache::OnPageEvent, this)};
  // Watches an additional page that contains all records. The attached page doesn't report changes to records
  // that it doesn't show, but these records affect its arrows, hit counts and headings.
  SearchResultChangeListener allRecordsWatch_{[this](uint32_t, uint32_t) { MarkStale(); }};
  std::function<void()> listener_;
  Change pendingChange_ = Change::kNone;
  bool areRowsWithheld_ = false;  // see `ShowsImmediately`
  uint32_t count_ = 0;
  std::map<uint32_t, std::shared_ptr<const Row>> rows_;
};

}  // namespace controls
