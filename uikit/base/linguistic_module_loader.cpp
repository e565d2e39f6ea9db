#include "uikit/base/linguistic_module_loader.h"

#include <map>
#include <string>

#include "common/ascii_case.h"
#include "common/exception.h"

namespace uikit {
namespace {

// The loaded language modules. The keys are their names in lowercase.
std::map<std::string, std::weak_ptr<const NLSINS>>& Shared() {
  static auto* objects = new std::map<std::string, std::weak_ptr<const NLSINS>>;
  return *objects;
}

void FindPlainWord(const char* text, uint32_t length, uint32_t flags, uint32_t* start, uint32_t* wordLength) {
  auto inWord = [&](uint32_t distance) {
    const auto character = static_cast<int8_t>(flags & NL_BACKWARD ? *(text - distance) : text[distance]);
    return character > ' ' && character != '-';
  };
  uint32_t first = 0;
  while (first < length && !inWord(first)) ++first;
  uint32_t end = first;
  while (end < length && inWord(end)) ++end;
  *start = first < length ? first : 0;
  *wordLength = end < length || (flags & NL_COMPLETE) ? end - first : 0;
}

}  // namespace

NLSINS::NLSINS(common::CSharedLibrary library) : library_(std::move(library)) {
  char error[common::kMaxErrorText + 1] = "";
  auto* init = Find<NL_Init_Func>("NL_Init");
  if (init && init(error, sizeof error, 0) != NL_OK) throw common::CException(TAV_FAILED, error);
}

NLSINS::~NLSINS() {
  if (auto* terminate = Find<NL_Terminate_Func>("NL_Terminate")) terminate();
}

void NLSINS::ParseWord(const char* text, uint32_t length, uint32_t flags, uint32_t* start,
                       uint32_t* wordLength) const {
  auto* parse = Find<NL_ParseWord_Func>("NL_ParseWord");
  (parse ? parse : FindPlainWord)(text, length, flags, start, wordLength);
}

int32_t NLSINS::InitDictionary(const char* userDictionary, char* error, uint32_t errorSize) const {
  auto* init = Find<NL_InitDictionary_Func>("NL_InitDictionary");
  return init ? init(userDictionary, error, errorSize) : 1;
}

void NLSINS::TerminateDictionary() const {
  if (auto* terminate = Find<NL_TerminateDictionary_Func>("NL_TerminateDictionary")) terminate();
}

int32_t NLSINS::CheckWord(const char* word) const {
  auto* check = Find<NL_CheckWord_Func>("NL_CheckWord");
  return check ? check(word) : 1;
}

int32_t NLSINS::AddWord(const char* word) const {
  auto* add = Find<NL_AddWord_Func>("NL_AddWord");
  return add ? add(word) : 1;
}

void NLSINS::GetSuggestions(const char* word, void* user, NL_SuggestionProc* proc) const {
  if (auto* suggest = Find<NL_GetSuggestions_Func>("NL_GetSuggestions")) suggest(word, user, proc);
}

char NLSINS::GetDecimal() const {
  char picture[2] = "";
  auto* describe = Find<NL_GetDoublePictureString_Func>("NL_GetDoublePictureString");
  if (describe) describe(0, picture, sizeof picture, nullptr);
  return picture[0] ? picture[0] : '.';
}

void NlsMgr_Start() {
  Shared().clear();
}

void NlsMgr_Stop() {
  Shared().clear();
}

int32_t NlsMgr_LoadLanguageModule(tagTAV* infobase, NLSOBJECT* object) {
  object->reset();
  tagTAVCREATEOPTIONSA options;
  TAV_INIT(options);
  if (const int32_t code = Tav_GetOptionsA(infobase, &options, nullptr)) return code;
  std::weak_ptr<const NLSINS>& shared = Shared()[common::ToAsciiLower(options.language)];
  if ((*object = shared.lock())) return TAV_OK;

  char file[TAV_NAME_SIZE] = "";
  if (Tav_GetLocaleA(infobase, file, nullptr, nullptr) != TAV_OK) return TAV_FAILED;
  try {
    shared = *object = std::make_shared<const NLSINS>(common::CSharedLibrary(file));
  } catch (const std::exception&) {
    return TAV_FAILED;  // no exception, because callers can work without a language module
  }
  return TAV_OK;
}

}  // namespace uikit
