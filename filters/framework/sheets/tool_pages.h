// The pages of one entry of a sheet: those of a tool, of its chain filters and of its transforms, and where
// the options of each go.
#pragma once

#include "filters/framework/sheets/windows.h"
#include "filters/framework/tools/attached.h"

namespace framework {

class ToolPages {
 public:
  // What goes into the settings goes through the batch.
  ToolPages(tagTOOLSESSION* tool, const tagFLTSHEETENTRY& entry, const uikit::Key& key,
            const uikit::KeyBatch& batch);
  ~ToolPages();

  // The result of loading and asking the tool itself. The pages must go before this object does.
  int32_t AddPages(std::vector<SheetRequest::Page>* pages);
  // The entry's string with what the pages have written.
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
  std::vector<std::unique_ptr<Owner>> owners_;  // the tool first
};

}  // namespace framework
