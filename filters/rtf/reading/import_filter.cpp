/*
 * Rejects files that can't be opened or are empty, translates the filter's options into the
 * parser's settings and leaves the rest to the parser, whose return value becomes the result of
 * the import. Recognizing the format is independent of this and compares only the first five
 * characters.
 */
#include "filters/rtf/reading/import_filter.h"

#include "filters/rtf/reading/parser.h"
#include "filters/rtf/rtf.enu.h"

namespace rtf {

int32_t FromRTF::Parse(const std::string& path) {
  platform::CFile file;
  if (file.TryOpen(platform::kOpenShared | platform::kOpenSequential, path) != 0) return TFERR_NOT_FOUND;
  if (file.GetSize() == 0) {
    FltLogMessage(msg::kNotRichText, {path});
    return TFERR_FILE;
  }
  const auto isOn = [this](const char* option, bool defaultValue) {
    return flt::FltOptGetInt(Options(), option, defaultValue) != 0;
  };
  // "NoStyleDefinitions" is the one option that is inverted here: without any options, styles are
  // defined, and pictures and objects are read.
  const reading::Options options{.readsOnlyStyles = isOn("Stylesheet", false),
                                 .definesStyles = !isOn("NoStyleDefinitions", false),
                                 .readsPictures = isOn("Picture", true),
                                 .keepsObjects = isOn("OLE", true),
                                 .avoidsEmptyRecords = isOn("NoEmptyRecord", true)};
  return reading::Parser(*this, options, file).Parse(path);
}

ISMYFILE IsRtfFile(const flt::FileCall& call) {
  constexpr std::string_view kStart = "{\\rtf";
  return flt::ReadFileStart(call.file, kStart.size()) == kStart ? ISMYFILE_YES : ISMYFILE_NO;
}

}  // namespace rtf
