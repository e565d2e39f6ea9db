// Brings what an import filter delivers into a page, as new records.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "filters/tavflt.h"

namespace reader {

// While it lives, the panes hear nothing of the many new records. They then catch up at once.
class QuietInfobase {
 public:
  explicit QuietInfobase(tagTAV* infobase) : infobase_(infobase), was_(Tav_GetSuspendEvents(infobase)) {
    Tav_SetSuspendEvents(infobase, 1);
  }
  ~QuietInfobase() { Tav_SetSuspendEvents(infobase_, was_); }
  QuietInfobase(const QuietInfobase&) = delete;
  QuietInfobase& operator=(const QuietInfobase&) = delete;

 private:
  tagTAV* infobase_;
  int32_t was_;
};

// `read` feeds the import session, and answers 0 or a TFERR. The records come behind `after`, or with null
// before all others. What has arrived stays, also after a failure or Cancel; when nothing has, no record is
// left. Answers the text of a failure.
std::optional<std::string> ImportRecords(tagTOOLSESSION* tools, tagTAVPAGE* page, const tagTAVID* after,
                                         const std::function<int32_t(tagFLTSESSION*)>& read);

}  // namespace reader
