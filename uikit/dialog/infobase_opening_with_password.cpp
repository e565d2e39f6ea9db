#include "uikit/dialog/infobase_opening_with_password.h"

#include <cstring>
#include <memory>

#include "platform/path.h"
#include "uikit/dialog/common_dialogs.h"

namespace uikit {
namespace {

constexpr uint32_t kAllMasters = 0, kFileAlone = 1;

void SetPhrase(tagTAVOPENOPTIONSA& options, const std::string& phrase) {
  options.passPhrase[phrase.copy(options.passPhrase, sizeof options.passPhrase - 1)] = '\0';
}

struct Options : tagTAVOPENOPTIONSA {
  explicit Options(uint32_t depth, const std::string& phrase = {})
      : tagTAVOPENOPTIONSA{.size = sizeof(tagTAVOPENOPTIONSA), .masterDepth = depth} {
    SetPhrase(*this, phrase);
  }
  ~Options() { explicit_bzero(passPhrase, sizeof passPhrase); }
};

using Infobase = std::unique_ptr<tagTAV, decltype(&Tav_CloseInfobase)>;

// A shadow is a file with a reader's changes to another infobase, its master. Call this function if a file
// couldn't be opened. If the file is a shadow that can be opened without its master, the master's password
// was the reason, and the function returns the master's locator. Otherwise, it returns an empty string.
std::string FindRefusedMaster(tagTAVSESSION* session, const std::string& locator, const char* phrase) {
  Options options(kFileAlone, phrase);
  tagTAV* shadow = nullptr;
  char master[TAV_PATH_SIZE] = "";
  if (Tav_OpenInfobaseA(session, locator.c_str(), &options, &shadow) == TAV_OK)
    Tav_GetMasterUILA(Infobase(shadow, Tav_CloseInfobase).get(), master);
  return master;
}

// Opens the master first, and keeps it open while the shadow is opened, so that the shadow needs only its own
// password.
int32_t OpenAfterMaster(ZWND owner, tagTAVSESSION* session, const std::string& locator, tagTAV** infobase,
                        tagTAVOPENOPTIONSA& options, const std::string& master, PassPhrases& known) {
  const std::string own = options.passPhrase;
  PassPhrases masters{known.master.empty() ? own : known.master};
  // Open only the master itself, without any master that it is based on. Otherwise, a file that names itself
  // as its master would be opened endlessly.
  Options alone(kFileAlone);
  tagTAV* opened = nullptr;
  int32_t result = OpenWithPassPhrasePrompt(owner, session, master, &opened, &alone, &masters);
  if (result == TAV_NOT_FOUND)
    result =
        OpenWithPassPhrasePrompt(owner, session, platform::GetFileName(master), &opened, &alone, &masters);
  const Infobase closer(opened, Tav_CloseInfobase);
  if (result == TAV_PASS_PHRASE) return result;

  known.master = masters.infobase;
  SetPhrase(options, masters.infobase);
  result = Tav_OpenInfobaseA(session, locator.c_str(), &options, infobase);
  if (result == TAV_OK) return known.master.clear(), result;  // one password is enough for both files
  SetPhrase(options, own);
  return Tav_OpenInfobaseA(session, locator.c_str(), &options, infobase);
}

}  // namespace

int32_t OpenWithPassPhrasePrompt(ZWND owner, tagTAVSESSION* session, const std::string& locator,
                                 tagTAV** infobase, tagTAVOPENOPTIONSA* options, PassPhrases* passPhrases) {
  Options usual(kAllMasters);
  tagTAVOPENOPTIONSA& used = options ? *options : usual;
  PassPhrases phrases = passPhrases ? *passPhrases : PassPhrases();
  bool isTyped = *used.passPhrase;
  if (!isTyped) SetPhrase(used, phrases.infobase);

  int32_t result;
  for (;; isTyped = true) {
    result = Tav_OpenInfobaseA(session, locator.c_str(), &used, infobase);
    if (result != TAV_PASS_PHRASE && result != TAV_FAILED) break;
    const std::string master =
        used.masterDepth == kFileAlone ? "" : FindRefusedMaster(session, locator, used.passPhrase);
    if (!master.empty()) {
      result = OpenAfterMaster(owner, session, locator, infobase, used, master, phrases);
      break;
    }
    if (result == TAV_FAILED) break;
    if (!isTyped) *used.passPhrase = '\0';
    if (!PasswordDialog(nullptr, kPasswordDialog, owner, used.passPhrase, sizeof used.passPhrase, locator))
      break;
  }
  if (passPhrases && result == TAV_OK) *passPhrases = {used.passPhrase, phrases.master};
  return result;
}

}  // namespace uikit
