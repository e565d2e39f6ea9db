// The reader for Word 2.0, 6.0 and 95.
#pragma once

#include "filters/kit/entry_point_macros.h"
#include "filters/word/conversion/document_importer.h"

namespace word::early {

// Both overrides are private, so other code reaches them only through DocumentImporter. Open
// creates the parsed document, and SendDocumentText sends the main text from it.
class CFromWord27 final : public DocumentImporter {
 public:
  explicit CFromWord27(const flt::FilterStartInfo& start);

 private:
  std::unique_ptr<Document> Open(ImportedDocumentStream& out) override;
  void SendDocumentText(Import& import) override;
};

ISMYFILE IsMyFile(const flt::FileCall& call);
std::vector<flt::OptionPage> GetOptionPages(const tagFLTOPTDATA& data);

}  // namespace word::early
