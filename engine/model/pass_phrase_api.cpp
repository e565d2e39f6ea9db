// Entry points for the pass phrases of open infobases.
#include <algorithm>

#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/infobase_access_mode_restorer.h"
#include "language/enu/strings.h"

using engine::CInfobase;
using engine::RunForReading;

namespace {

// Constructing a std::string from a null pointer is undefined, so null counts as an empty phrase.
std::string Phrase(const char* text) {
  return text ? text : "";
}

}  // namespace

int32_t Srv_ChangePassPhrase(tagSRVTAV* infobaseHandle, const char* oldPhrase, const char* newPhrase,
                             uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    // Declared before the exclusive operation is prepared, so that its destructor runs after the
    // change, even if one of the next two calls throws.
    const engine::InfobaseAccessModeRestorer access(infobase);
    infobase.PrepareExclusiveOperation(msg::kCannotOpenToWrite);
    infobase.GetView().ChangeTavPassPhrase(Phrase(oldPhrase), Phrase(newPhrase));
  });
}

int32_t Srv_ProcessInfobasePassPhrase(tagSRVTAV* infobaseHandle, const char* passPhrase,
                                      tagTAVSECURE_PASSBLK* block, char* error) {
  return RunForReading(infobaseHandle, nullptr, error, [&](CInfobase&) {
    storage::tagTAVSECURE_PASSBLK made{};
    const int32_t result = storage::PFCipher::CreateTavPassBlk(Phrase(passPhrase), made);
    // The caller's block is written only on success; with any other result it keeps its former
    // bytes, and the cipher's result is handed to `RunForReading`.
    if (result == storage::kCipherDone) std::copy(made.begin(), made.end(), block->bytes);
    return result;
  });
}

// If an error occurs, the result is the same as for a wrong pass phrase.
int32_t Srv_ValidateInfobasePassPhrase(tagSRVTAV* infobaseHandle, const char* passPhrase,
                                       const tagTAVSECURE_PASSBLK* block, char* error) {
  // Stays false if the call fails before the comparison has finished.
  bool matches = false;
  const int32_t result = RunForReading(infobaseHandle, nullptr, error, [&](CInfobase&) {
    storage::tagTAVSECURE_PASSBLK given;
    // Copies as many bytes as the storage type holds, whatever the caller's block contains, so
    // `block` must not be null.
    std::copy_n(block->bytes, given.size(), given.begin());
    matches = storage::PFCipher::ValidateTavPassAndPassBlk(given, Phrase(passPhrase));
  });
  // Yields 1 for a match and 0 otherwise, not an error code like the functions above.
  return result == TAV_OK && matches;
}
