// The test fixture for the import filters for WordPerfect 5 and 6.
#pragma once

#include <gmock/gmock.h>

#include "filters/kit/testing/filter_fixture.h"
#include "filters/wordperfect/testing/sample_documents.h"

namespace wp::test {

struct Case {
  std::string text;
  std::string codes;
  std::vector<Packet> packets = {};
};

template <typename Reader>
class ReaderFixture : public flt::FilterFixture {
 protected:
  // Returns the codes without the record with which every document begins, and without the empty formats
  // after it.
  std::string Codes(std::string_view document, std::string_view options = {}) {
    std::string codes = Read<Reader>(document, options);
    for (const std::string_view start : {"RECORD_NEW ", "CHARFORMAT({}) PARAFORMAT({}) "})
      if (codes.starts_with(start)) codes.erase(0, start.size());
    return codes;
  }
  void HideFormats() { printer_.hiddenCodes.insert({TF_CHARFORMAT, TF_PARAFORMAT}); }
  void SetResult(TFCODE code, int32_t result) {
    printer_.getResult = [=](const flt::Code& sent) { return sent.code == code ? result : 0; };
  }
};

}  // namespace wp::test
