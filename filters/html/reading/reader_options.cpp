/*
 * The constructor reads the import options by name and supplies defaults for numbers and flags
 * that are missing. Small helpers convert the values on the way, so that the fields hold twips and
 * bytes where the options hold points and kilobytes.
 */
#include "filters/html/reading/reader_options.h"

#include <algorithm>

#include "filters/html/text/attribute_values.h"

namespace html {

using namespace flt;

ReaderOptions::ReaderOptions(const tagFLTOPTREAD* options) {
  const auto flag = [&](const char* name, bool defaultValue) {
    return FltOptGetInt(options, name, defaultValue) != 0;
  };
  const auto size = [&](const std::string& name, int32_t points) {
    // The product is computed in 64 bits before it is clamped, so a huge option can't overflow. A
    // title of 30 points becomes 600 twips.
    return ClampMeasure(int64_t{FltOptGetInt(options, name + "Size", points)} * kTwipsPerPoint);
  };
  // One name stands for two options, such as "HTTPProxy" and "HTTPProxyPort".
  const auto proxy = [&](const std::string& name) {
    return PROXY_INFO::Proxy{FltOptGetStr(options, name),
                             static_cast<uint16_t>(FltOptGetInt(options, name + "Port", 0))};
  };
  constexpr uint64_t kKilobyte = 1024;

  source = FltOptGetInt(options, "Source", kGiven);
  limits = {.levelsDeep = FltOptGetInt(options, "LevelsDeep", 0),
            .maxDocs = FltOptGetUlNum(options, "MaxDocs", kDefaultMaxDocs),
            .anyHost = flag("AnyHost", false),
            .excludesParents = flag("XParentURLs", false),
            .excludesSiblings = flag("XSiblingURLs", false),
            .traversal = FltOptGetInt(options, "Traversal", QueueLimits::kBreadthFirst)};
  web.proxies = {proxy("HTTPProxy"), proxy("FTPProxy"), proxy("GopherProxy"),
                 FltOptGetStr(options, "HTTPProxyBypass"), flag("HTTPProxyNoLocal", false)};
  web.email = FltOptGetStr(options, "Email");
  checksFileSize = flag("CheckFileSize", false);
  maxOutput = FltOptGetUlNum(options, "MaxOutput", kDefaultMaxOutput) * kKilobyte;
  maxObject = FltOptGetUlNum(options, "MaxObject", kDefaultMaxObject) * kKilobyte;
  // This must follow the assignment of `maxObject`, which is 100 * 1024 = 102400 bytes by default.
  // The minimum can lower the buffer limit, but not raise it.
  if (checksFileSize) web.maxBufferedBytes = std::min(web.maxBufferedBytes, maxObject);
  requestInterval = FltOptGetInt(options, "RequestInterval", kDefaultInterval);
  inlineImages = flag("InlineImages", true);
  followLinks = flag("FollowLinks", false);
  imageLinks = flag("ImageLinks", true);
  binaryLinks = flag("BinaryLinks", false);
  urlNote = flag("UrlNote", true);
  addTitle = flag("AddTitle", true);
  fixedFont = FltOptGetStr(options, "FixedFont", kDefaultFixedFont);
  propFont = FltOptGetStr(options, "PropFont", kDefaultPropFont);
  titleSize = size(kTitleLevel, kDefaultTitleSize);
  // Both arrays are in the order of the levels, so index 0 reads "H1Size" with a default of 24
  // points.
  for (size_t i = 0; i < headingSizes.size(); ++i)
    headingSizes[i] = size(kHeadingLevels[i], kDefaultHeadingSizes[i]);
  defFile = FltOptGetStr(options, "DefFile");
  binaryDir = FltOptGetStr(options, "BinaryDir");
}

}  // namespace html
