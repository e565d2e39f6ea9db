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

struct Place {
  uint32_t record = 0, line = 0;
  auto operator<=>(const Place&) const = default;
};

class PageRows {
 public:
  // Asked again and again while the page is sorted: false leaves page and settings as they were.
  using Follower = std::function<bool()>;
  // What has happened since the last update.
  enum class Change { kNone, kRows, kStartAnew };

  virtual ~PageRows() = default;

  // Null unbinds, and so does a failure, which is thrown.
  void Bind(tagTAVPAGE* page);
  tagTAVPAGE* Page() const { return shown_.Page(); }
  tagTAV* Infobase() const { return shown_.Infobase(); }
  // With which the page must be made.
  virtual std::string Description() const = 0;

  // Called whenever the rows become stale, from inside the call that changes the page. It must not read them.
  void OnStale(std::function<void()> listener) { listener_ = std::move(listener); }
  void MarkStale(Change change = Change::kRows);
  // A page that can't be counted has no rows.
  Change Update();

  uint32_t Count() const { return count_; }
  // A record that can't be read is one line that says so.
  std::shared_ptr<const Row> At(uint32_t record);
  // Moves by so many lines, as far as there are any, and answers by how many.
  int32_t Step(Place* place, int32_t lines);

 protected:
  // Gives the page the description for settings that have just changed. When it refuses, they are put back.
  template <class Settings>
  void ChangeSettings(Settings* settings, Settings wanted, Change change, const Follower& follower = {}) {
    std::swap(*settings, wanted);
    try {
      Describe(follower);
    } catch (...) {
      *settings = wanted;
      throw;
    }
    MarkStale(change);
  }

  void Describe(Follower follower = {});
  virtual Row Read(uint32_t record) = 0;
  virtual Line LineThatSays(std::string text) const = 0;
  // After `Bind` has taken or lost a page.
  virtual void OnBound() {}
  // How much changes for the reader when the page shows another query.
  virtual Change HasOtherQuery() const { return Change::kRows; }
  // False leaves a page that was just bound without rows, until something changes.
  virtual bool ShowsAtOnce() const { return true; }

 private:
  void OnPageEvent(uint32_t event, uint32_t count);
  Row ReadOrExplain(uint32_t record);

  PageWatch shown_{std::bind_front(&PageRows::OnPageEvent, this)};
  // A page hears nothing of the records that it does not show, though they give its own their arrows, counts
  // and headings. This one shows all.
  PageWatch all_{[this](uint32_t, uint32_t) { MarkStale(); }};
  std::function<void()> listener_;
  Change pending_ = Change::kNone;
  bool withheld_ = false;  // see ShowsAtOnce
  uint32_t count_ = 0;
  std::map<uint32_t, std::shared_ptr<const Row>> rows_;
};

}  // namespace controls
