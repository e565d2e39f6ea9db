// These functions run the work of the entry points in engine/engine_interface.h.
//
//   int32_t Srv_ReadLevel(tagSRVTAV* tav, const tagTAVID* id, ..., uint32_t* version, char* error) {
//     return engine::RunForReading(tav, version, error, [&](engine::CInfobase& infobase) { ... });
//   }
//
// While the work is running, these functions hold the lock that protects all infobases of the process. If the
// work changes something and then fails, the changes are undone. Exceptions are converted to an error code
// and a message.
//
// The work returns nothing or a result code. If it returns an error code, it must write the message to
// `error` itself. If it throws TAV_CHANGED, because others have saved in the meantime, it is started again
// from the beginning. Therefore, it must be possible to repeat everything that the work does outside the
// infobase, and results should be passed to the client at the very end.
#pragma once

#include <cstdint>
#include <functional>
#include <type_traits>

#include "engine/model/infobase.h"
#include "engine/model/session.h"

namespace engine {

enum class EntryKind {
  kRead,
  kChange,     // opens the infobase for editing; if the work fails, its changes are undone
  kExclusive,  // like kChange, but nobody else may be editing the infobase
};

// Maximum number of times that an entry point is restarted because its data was outdated. Entry points for an
// open infobase start counting again whenever somebody has saved the infobase. After the last restart, they
// fail with msg::kStampOutOfDate. Entry points that open or create an infobase count all restarts.
constexpr int kMaxRestarts = 50;

// Returns a number that changes with each save of the infobase or of one of its masters. As long as the
// number is the same, clients can continue to use the data that they have already read.
uint32_t GetChangeVersion(const CInfobase& infobase);

int32_t RunApiCall(EntryKind kind, CInfobase* infobase, uint32_t* changeVersion, char* error,
                   const std::function<int32_t(CInfobase&)>& work);
int32_t RunSessionApiCall(char* error, int maxRestarts, const std::function<int32_t()>& work);

template <class Work, class... Arguments>
int32_t CallWork(Work& work, Arguments&... arguments) {
  if constexpr (std::is_void_v<std::invoke_result_t<Work&, Arguments&...>>) {
    work(arguments...);
    return TAV_OK;
  } else {
    return work(arguments...);
  }
}

// These functions run `work`. If `infobase` is null, they fail with msg::kInvalidData. `version` may be null.
template <class Work>
int32_t RunForReading(CInfobase* infobase, uint32_t* version, char* error, Work&& work) {
  auto run = [&work](CInfobase& open) { return CallWork(work, open); };
  return RunApiCall(EntryKind::kRead, infobase, version, error, std::ref(run));
}
template <class Work>
int32_t RunForChanging(CInfobase* infobase, uint32_t* version, char* error, Work&& work) {
  auto run = [&work](CInfobase& open) { return CallWork(work, open); };
  return RunApiCall(EntryKind::kChange, infobase, version, error, std::ref(run));
}
template <class Work>
int32_t RunExclusively(CInfobase* infobase, uint32_t* version, char* error, Work&& work) {
  auto run = [&work](CInfobase& open) { return CallWork(work, open); };
  return RunApiCall(EntryKind::kExclusive, infobase, version, error, std::ref(run));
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

// Runs work that doesn't belong to an open infobase. If the work fails with TAV_CHANGED, it is started again,
// at most `maxRestarts` times.
template <class Work>
int32_t RunInSession(char* error, Work&& work, int maxRestarts = 0) {
  auto run = [&work] { return CallWork(work); };
  return RunSessionApiCall(error, maxRestarts, std::ref(run));
}

}  // namespace engine
