/*
 * Checks whether a page ID is already in use in the text of an infobase, and finds the folder of
 * the infobase. The check starts with a cheap lookup by name and searches the records only if that
 * succeeds. The list of all destination names is built at most once, when the start of a page is
 * no longer in the text.
 */
#include "filters/html/reading/existing_page_finder.h"

#include <memory>

#include "common/infobase_locator.h"
#include "platform/code_page.h"
#include "platform/path.h"

namespace html {

// The destination at the start of a page is named "#ID", and all others "ID#name".
bool ExistingPageFinder::Contains(const std::string& id) {
  const std::string start = '#' + platform::ToLower(id), others = platform::ToLower(id) + '#';
  tagTAVID destination;
  if (!infobase_ || Tav_GetDestinationIDA(infobase_, start.c_str(), &destination) != TAV_OK) return false;
  constexpr const char* kAllRecords = "[Include:[universe] [fulltext]]";
  tagTAVPAGE* page = nullptr;
  tagTAVBINDER* binder = nullptr;
  // Without a binder the text can't be searched, so the ID is treated as used.
  if (Tav_CreateBinderA(infobase_, nullptr, 1, &kAllRecords, &page, &binder) != TAV_OK) return true;
  const std::unique_ptr<tagTAVBINDER, decltype(&Tav_DestroyBinder)> owner(binder, Tav_DestroyBinder);
  const auto isInText = [&](const std::string& name) {
    uint32_t index = 0;
    int32_t isMissing = 0;
    return Tav_GetDestinationIDA(infobase_, name.c_str(), &destination) == TAV_OK &&
           Tav_FindDestination(page, &destination, &index, &isMissing) == TAV_OK;
  };
  if (isInText(start)) return true;
  if (!names_) ListDestinations();
  // For the ID "Setup", the search starts at "setup#" and ends at the first name without this
  // prefix. A name such as "setup2#a" doesn't match, because the prefix includes the "#".
  for (auto name = names_->lower_bound(others); name != names_->end() && name->starts_with(others); ++name)
    if (isInText(*name)) return true;
  return false;
}

void ExistingPageFinder::ListDestinations() {
  // The set exists even if the iterator can't be created, so a failed listing isn't repeated.
  names_.emplace();
  tagTAVITERATOR* iterator = nullptr;
  if (Tav_CreateDestinationIteratorA(infobase_, "*", &iterator) != TAV_OK) return;
  const std::unique_ptr<tagTAVITERATOR, decltype(&Tav_DestroyIterator)> owner(iterator, Tav_DestroyIterator);
  char name[TAV_PATH_SIZE];
  for (int32_t result = Tav_FirstA(iterator, 0, name); result == TAV_OK;
       result = Tav_NextA(iterator, 0, name))
    if (std::string lower = platform::ToLower(name); lower.find('#') != lower.npos)
      names_->insert(std::move(lower));
}

std::string ExistingPageFinder::GetFolder() const {
  for (const auto getLocator : {Tav_GetMasterUILA, Tav_GetUILA}) {
    char locator[TAV_PATH_SIZE] = "";
    if (infobase_ && getLocator(infobase_, locator) == TAV_OK && *locator)
      return platform::GetDir(common::SplitUIL(locator).path);
  }
  return {};
}

}  // namespace html
