// Finds the web pages that an infobase contained before the import. If a new page had the same ID as one of
// them, links to it could lead to the old page.
#pragma once

#include <optional>
#include <set>
#include <string>

#include "manager/tav.h"

namespace html {

class ExistingPageFinder {
 public:
  // `infobase` can be null. Its index must be up to date.
  explicit ExistingPageFinder(tagTAV* infobase) : infobase_(infobase) {}

  // Reports whether the text contains the page with this ID, or a part of it.
  bool Contains(const std::string& id);
  // Returns the folder of the infobase, or an empty string if there is none. For a shadow, returns the folder
  // of its master.
  std::string GetFolder() const;

 private:
  void ListDestinations();

  tagTAV* const infobase_;
  // The names of the destinations in web pages, in lowercase. Some of them may no longer be in the text.
  // nullopt until they are needed.
  std::optional<std::set<std::string>> names_;
};

}  // namespace html
