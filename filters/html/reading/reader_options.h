/*
 * Gathers the settings of an import and their defaults in one structure, which the constructor
 * fills from the options it is given. The numbers and flags have no initial values here, so a new
 * one must also be set in the constructor.
 */
#pragma once

#include <array>
#include <string>

#include "filters/html/web/url_manager.h"
#include "filters/html/web/web_client.h"
#include "filters/kit/options.h"

namespace html {

// default values for missing options
constexpr int32_t kDefaultMaxDocs = 10, kDefaultMaxOutput = 1000, kDefaultMaxObject = 100,
                  kDefaultInterval = 15;
// In points, like the heading sizes below; the constructor converts them.
constexpr int32_t kDefaultTitleSize = 30;
constexpr std::array<int32_t, 6> kDefaultHeadingSizes = {24, 20, 14, 12, 10, 10};
constexpr char kDefaultFixedFont[] = "Courier New", kDefaultPropFont[] = "Times New Roman";

constexpr char kTitleLevel[] = "Title", kDefinitionStyle[] = "<DT>,<DD>";
constexpr std::array<const char*, 6> kHeadingLevels = {"H1", "H2", "H3", "H4", "H5", "H6"};

struct ReaderOptions {
  enum Source { kGiven = 1, kAsked, kUnsupported };

  explicit ReaderOptions(const tagFLTOPTREAD* options);

  int32_t source;
  QueueLimits limits;
  GrabberSettings web;
  bool checksFileSize;
  uint64_t maxOutput, maxObject;  // bytes
  // In seconds. Zero or less turns off the pause between requests.
  int32_t requestInterval;
  bool inlineImages, followLinks, imageLinks, binaryLinks, urlNote, addTitle;
  std::string fixedFont, propFont;
  int32_t titleSize;  // the font sizes are in twips
  std::array<int32_t, kHeadingLevels.size()> headingSizes;
  std::string defFile, binaryDir;
};

}  // namespace html
