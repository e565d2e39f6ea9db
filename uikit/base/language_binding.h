// An infobase's language module, for spelling, word breaks and typed values. Infobases of one language share
// one object, which lives as long as anybody holds it. For one thread.
#pragma once

#include <cstdint>
#include <memory>

#include "common/shared_library.h"
#include "language/nl.h"
#include "manager/tav.h"

namespace uikit {

// A started module. Each operation is the module's function of that name (language/nl.h), or does as it says
// here when the module lacks that.
class NLSINS {
 public:
  // Throws when the module does not start.
  explicit NLSINS(common::CSharedLibrary library);
  ~NLSINS();
  NLSINS(const NLSINS&) = delete;
  NLSINS& operator=(const NLSINS&) = delete;

  // Else a word is a run of the characters 33 to 127 without the hyphen.
  void ParseWord(const char* text, uint32_t length, uint32_t flags, uint32_t* start,
                 uint32_t* wordLength) const;
  int32_t InitDictionary(const char* userDictionary, char* error, uint32_t errorSize) const;  // else 1
  void TerminateDictionary() const;
  int32_t CheckWord(const char* word) const;  // else 1: known
  int32_t AddWord(const char* word) const;    // else 1: not added
  void GetSuggestions(const char* word, void* user, NL_SuggestionProc* proc) const;
  char GetDecimal() const;  // the first character of the first picture for decimal numbers, else "."

  // Any other export, or null: Find<NL_ParseDate_Func>("NL_ParseDate").
  template <typename Function>
  Function* Find(const char* name) const {
    return library_.TryFindProcedure<Function>(name);
  }

 private:
  common::CSharedLibrary library_;
};

using NLSOBJECT = std::shared_ptr<const NLSINS>;

// Both forget which objects are there to be shared; those who hold one keep it.
void NlsMgr_Start();
void NlsMgr_Stop();

// 0; the manager's code when the infobase's options can't be read; 1 when the module can't be loaded or
// started.
int32_t NlsMgr_LoadLanguageModule(tagTAV* infobase, NLSOBJECT* object);

}  // namespace uikit
