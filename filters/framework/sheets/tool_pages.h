// Collects the option pages of a tool, its chain filters and its transforms. Their options are read from an
// option string or the settings, and written back there.
#pragma once

#include "filters/framework/sheets/windows.h"
#include "filters/framework/tools/attached.h"

namespace framework {

class ToolPages {
 public:
  // Changes of the settings are written through `batch`.
  ToolPages(tagTOOLSESSION* tool, const tagFLTSHEETENTRY& entry, const uikit::Key& key,
            const uikit::KeyBatch& batch);
  ~ToolPages();

  // Returns the result of loading the main tool and getting its pages. The pages must be destroyed before
  // this object.
  int32_t AddPages(std::vector<SheetRequest::Page>* pages);
  // Returns the option string of the entry with all changes.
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
  std::vector<std::unique_ptr<Owner>> owners_;  // the main tool is first
};

}  // namespace framework
