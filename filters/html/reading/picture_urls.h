// Determines which picture an IMG element shows. On many pages, `src` contains only a placeholder. The
// address of the picture itself is in another attribute, from which a script loads the picture when it
// becomes visible.
#pragma once

#include <set>
#include <string>

#include "filters/html/syntax/tokenizer.h"

namespace html {

struct PictureUrls {
  std::string address;
  // The addresses of the same picture in all sizes, including `address`.
  std::set<std::string> addresses;
  bool isLoadedLater = false;  // whether `src` is missing or contains only a placeholder
  // The address in `src` if it seems to be a placeholder, but isn't embedded in the page. It is used if the
  // picture can't be loaded, because saved pages can contain outdated addresses in the other attributes.
  std::string placeholder;
};

PictureUrls FindPictureUrls(const Token& image);

}  // namespace html
