// The order of an import, which is the same for both readers: definitions, information, text.
#pragma once

#include <memory>

#include "filters/word/walk/story.h"

namespace word {

class Reader : public flt::CFromFilter {
 public:
  Reader(const flt::FilterStartInfo& start, const MessageIds& texts)
      : CFromFilter(start), texts_(texts), options_(start.options) {}

  // Nothing of one file is left for the next.
  int32_t Parse(const std::string& path) final;

 protected:
  // Throws when the file is refused.
  virtual std::unique_ptr<Document> Open(Output& out) = 0;
  // The import's document is the one that `Open` gave.
  virtual void SendText(Import& import) = 0;

 private:
  const MessageIds& texts_;
  const word::Options options_;
};

}  // namespace word
