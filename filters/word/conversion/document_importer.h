// The steps of an import: definitions, document information, text. They are the same in both readers, the one
// for Word 2.0 to 95 and the one for Word 97 and later.
#pragma once

#include <memory>

#include "filters/word/conversion/text_converter_base.h"

namespace word {

class DocumentImporter : public flt::CFromFilter {
 public:
  DocumentImporter(const flt::FilterStartInfo& start, const MessageIds& texts)
      : CFromFilter(start), texts_(texts), options_(start.options) {}

  // Imports a file. Doesn't keep any state for the next file.
  int32_t Parse(const std::string& path) final;

 protected:
  // Opens the file. Throws if the file is rejected.
  virtual std::unique_ptr<Document> Open(ImportedDocumentStream& output) = 0;
  // `import.document` is the object that `Open` has returned.
  virtual void SendDocumentText(Import& import) = 0;

 private:
  const MessageIds& texts_;
  const word::Options options_;
};

}  // namespace word
