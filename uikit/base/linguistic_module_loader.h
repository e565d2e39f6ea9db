// The language module of an infobase, which checks spelling, finds word boundaries, and reads and writes
// dates and numbers. All infobases in the same language share one object, which is destroyed together with
// the last reference to it. Not thread-safe.
#pragma once

#include <cstdint>
#include <memory>

#include "common/shared_library_loader.h"
#include "language/language_module_interface.h"
#include "manager/tav.h"

namespace uikit {

// A loaded language module. Each member function calls the function of the same name in the module
// (language/language_module_interface.h). If the module doesn't export that function, the result is the one
// described here.
class NLSINS {
 public:
  // Throws an exception if the module can't be initialized.
  explicit NLSINS(common::CSharedLibrary library);
  ~NLSINS();
  NLSINS(const NLSINS&) = delete;
  NLSINS& operator=(const NLSINS&) = delete;

  // If the module doesn't export this function, a word is a sequence of the characters 33 to 127 other than
  // hyphens.
  void ParseWord(const char* text, uint32_t length, uint32_t flags, uint32_t* start,
                 uint32_t* wordLength) const;
  // Starts the dictionary. Returns 0 on success, 1 if the module has no dictionary, or another error code
  // (language/language_module_interface.h).
  int32_t InitDictionary(const char* userDictionary, char* error, uint32_t errorSize) const;
  void TerminateDictionary() const;
  int32_t CheckWord(const char* word) const;  // returns 1 (correct) if the module can't check words
  int32_t AddWord(const char* word) const;    // returns 1 (not added) if the module has no user dictionary
  void GetSuggestions(const char* word, void* user, NL_SuggestionProc* proc) const;
  // Returns the decimal separator, which is the first character of the module's first format for decimal
  // numbers. Returns "." if the module has no formats.
  char GetDecimal() const;

  // Returns any other exported function, as in Find<NL_ParseDate_Func>("NL_ParseDate"), or null if there is
  // none.
  template <typename Function>
  Function* Find(const char* name) const {
    return library_.TryFindProcedure<Function>(name);
  }

 private:
  common::CSharedLibrary library_;
};

using NLSOBJECT = std::shared_ptr<const NLSINS>;

// Both functions clear the list of modules that can be shared. Modules that are still in use stay loaded.
void NlsMgr_Start();
void NlsMgr_Stop();

// Returns 0 on success, the manager's error code if the infobase's options can't be read, or 1 if the
// language module can't be loaded or initialized.
int32_t NlsMgr_LoadLanguageModule(tagTAV* infobase, NLSOBJECT* object);

}  // namespace uikit
