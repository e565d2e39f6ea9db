// Collects the option pages of a tool and of its attached tools, which are chain filters and transforms.
// Their options are read from an option string or the settings, and changes are written back there.
#pragma once

#include "filters/framework/option_pages/filter_dialog_library_interface.h"
#include "filters/framework/tools/attached_filter_settings.h"

namespace framework {

class FilterOptionPages {
 public:
  // Reads the options from the entry's option string or from `key`, the tool's settings. Changes to the
  // settings are collected in `batch`, and the caller stores them.
  FilterOptionPages(tagTOOLSESSION* tool, const tagFLTSHEETENTRY& entry, const uikit::Key& key,
                    const uikit::KeyBatch& batch);
  ~FilterOptionPages();

  // Loads the tools and adds their pages. Returns 0, or an error if the main tool or its pages can't be
  // loaded. The pages must be destroyed before this object.
  int32_t AddPages(std::vector<SheetRequest::Page>* pages);
  // Returns the entry's option string with the changes that the user has made.
  std::string GetOptionString() const;

 private:
  struct Owner;

  Owner& AddOwner(std::string_view type, std::string name, flt::OptionReader reader, flt::OptionBlock block,
                  const uikit::Key* key);
  int32_t AddOwnerPages(Owner& owner, std::vector<SheetRequest::Page>* pages);

  tagTOOLSESSION* tool_;
  const tagFLTSHEETENTRY& entry_;
  const uikit::KeyBatch& batch_;
  std::vector<flt::OptionBlock> originalBlocks_;
  std::vector<std::unique_ptr<Owner>> owners_;  // the main tool, followed by its attached tools
};

}  // namespace framework
