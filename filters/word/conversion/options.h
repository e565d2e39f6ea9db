// The options of the Word filters, and the page on which the user sets them.
#pragma once

#include "filters/kit/option_pages.h"

namespace word {

struct Options {
  explicit Options(const tagFLTOPTREAD* reader);

  bool stylesOnly, noStyleDefinitions, keepsDefaultFontStyle, headingsAreLevels;
  bool pictures, embeddedObjects, noEmptyRecords, revisions, useTitle;
};

constexpr char kRegisteredOptions[] =
    "{Options:Stylesheet=0;NormalLevels=1;NormalCharStyle=0;OLE=1;NoEmptyRecord=1;Picture=1;"
    "NoStyleDefinitions=0;Revisions=0;MergeLevels=1}";

// The IDs of the check boxes on an options page; 0 for a check box that the page doesn't have.
struct Boxes {
  int stylesOnly, noStyleDefinitions, keepsDefaultFontStyle, headingsAreLevels;
  int pictures, embeddedObjects, noEmptyRecords, revisions;
};
flt::OptionPage MakeOptionPage(const tagFLTOPTDATA& data, uint32_t dialog, uint32_t help, const Boxes& boxes);
// Returns the options that have a check box, in the format of an option string: "Picture=1;OLE=0;".
std::string ListOptions(const Boxes& boxes, const Options& options);

}  // namespace word
