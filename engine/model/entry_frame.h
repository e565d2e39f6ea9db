// The frame in which every entry point of engine/srv.h runs.
//
//   int32_t Srv_ReadLevel(tagSRVTAV* tav, const tagTAVID* id, ..., uint32_t* version, char* error) {
//     return engine::ReadEntry(tav, version, error, [&](engine::CInfobase& infobase) { ... });
//   }
//
// The work returns nothing, or a result code whose text it has put into `error`. What it throws becomes code
// and text. On TAV_CHANGED, others having saved meanwhile, it runs again from its start: whatever it writes
// outside the infobase must bear that, and results are handed out last.
#pragma once

#include <cstdint>
#include <functional>
#include <type_traits>

#include "engine/model/infobase.h"
#include "engine/model/session.h"

namespace engine {

enum class EntryKind {
  kRead,
  kChange,     // opens the infobase for editing; failing undoes what the work changed
  kExclusive,  // the same, with nobody else editing
};

// Entry points that open or create try this often altogether. The others give up, with msg::kStampOutOfDate,
// when they had to begin again as often without anybody having saved.
constexpr int kMaxRestarts = 50;

// Clients keep what they have read for as long as it stays the same: a shadow changes with its masters too.
uint32_t GetChangeVersion(const CInfobase& infobase);

int32_t RunEntry(EntryKind kind, CInfobase* infobase, uint32_t* version, char* error,
                 const std::function<int32_t(CInfobase&)>& work);
int32_t RunSessionEntry(char* error, int maxRestarts, const std::function<int32_t()>& work);

template <class Work, class... Arguments>
int32_t CallWork(Work& work, Arguments&... arguments) {
  if constexpr (std::is_void_v<std::invoke_result_t<Work&, Arguments&...>>) {
    work(arguments...);
    return TAV_OK;
  } else {
    return work(arguments...);
  }
}

// Null handles are refused with msg::kInvalidData. `version` may be null.
template <class Work>
int32_t RunForReading(CInfobase* infobase, uint32_t* version, char* error, Work&& work) {
  auto run = [&work](CInfobase& open) { return CallWork(work, open); };
  return RunEntry(EntryKind::kRead, infobase, version, error, std::ref(run));
}
template <class Work>
int32_t RunForChanging(CInfobase* infobase, uint32_t* version, char* error, Work&& work) {
  auto run = [&work](CInfobase& open) { return CallWork(work, open); };
  return RunEntry(EntryKind::kChange, infobase, version, error, std::ref(run));
}
template <class Work>
int32_t RunExclusively(CInfobase* infobase, uint32_t* version, char* error, Work&& work) {
  auto run = [&work](CInfobase& open) { return CallWork(work, open); };
  return RunEntry(EntryKind::kExclusive, infobase, version, error, std::ref(run));
}

template <class Work>
int32_t RunForReading(tagSRVTAV* tav, uint32_t* version, char* error, Work&& work) {
  return RunForReading(tav ? tav->infobase.get() : nullptr, version, error, work);
}
template <class Work>
int32_t RunForChanging(tagSRVTAV* tav, uint32_t* version, char* error, Work&& work) {
  return RunForChanging(tav ? tav->infobase.get() : nullptr, version, error, work);
}
template <class Work>
int32_t RunExclusively(tagSRVTAV* tav, uint32_t* version, char* error, Work&& work) {
  return RunExclusively(tav ? tav->infobase.get() : nullptr, version, error, work);
}

// For what belongs to no open infobase. `restarts`: how often TAV_CHANGED may begin it again.
template <class Work>
int32_t RunInSession(char* error, Work&& work, int maxRestarts = 0) {
  auto run = [&work] { return CallWork(work); };
  return RunSessionEntry(error, maxRestarts, std::ref(run));
}

}  // namespace engine
