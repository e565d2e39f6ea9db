// The import filter that converts a document to Rich Text with a word processor, and then imports it with the
// RTF filter.
#pragma once

#include "filters/kit/entry_point_macros.h"
#include "filters/word/libreoffice_conversion/libreoffice_converter.h"

namespace word::converter {

class FromW2K final : public flt::CFromFilter {
 public:
  using CFromFilter::CFromFilter;

  int32_t Parse(const std::string& path) override;

 private:
  // Returns the path of the converted file. If the conversion fails, logs a message and returns an empty
  // string.
  std::string Convert2RTF(const std::string& path);
  void ReportMissingOffice(const std::string& document) const;
  // Moves the converted file to the folder that the user has chosen in the options, and updates `rtfPath`.
  // Returns false if that fails.
  bool KeepRtfFile(const std::string& document, std::string* rtfPath) const;
  int32_t ImportUsingFilter(const std::string& rtfPath) const;

  LibreOfficeConverter office_;
};

ISMYFILE IsMyFile(const flt::FileCall& call);
std::vector<flt::OptionPage> GetOptionPages(const tagFLTOPTDATA& data);

}  // namespace word::converter
