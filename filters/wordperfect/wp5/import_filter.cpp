/*
 * Recognizes WordPerfect 5 documents and starts their import. `IsMyFile` and `Parse` both rely on
 * `ReadPrefix`, so they accept the same prefixes. `Parse` then turns away a file with a nonzero
 * key before it reads the rest, and hands the bytes, the prefix and the user's options to
 * `DocumentParser`, whose result it returns.
 */
#include "filters/wordperfect/wp5/import_filter.h"

#include "filters/wordperfect/wordperfect.enu.h"
#include "filters/wordperfect/wp5/document_parser.h"

namespace wp::v5 {
namespace {

std::optional<Prefix> ReadPrefix(const std::string& path) {
  const std::optional<Prefix> prefix = Prefix::Read(flt::ReadFileStart(path, Prefix::kSize).value_or(""));
  return prefix && prefix->IsType(Prefix::kDocument) && prefix->major == 0 ? prefix : std::nullopt;
}

}  // namespace

int32_t Fr5xFilter::Parse(const std::string& path) {
  const std::optional<Prefix> prefix = ReadPrefix(path);
  if (!prefix) return TFERR_FORMAT;
  // `IsMyFile` answers yes for such a file too, because only this method looks at the key.
  if (prefix->key != 0) {
    FltLogMessage(msg::kPasswordProtected, {path});
    return TFERR_FILE;
  }
  const std::optional<std::string> bytes = flt::ReadFileStart(path);
  if (!bytes) return TFERR_FILE;
  const auto isOn = [this](const char* option) { return flt::FltOptGetInt(Options(), option, 0) != 0; };
  const DocumentParser::Options options{.usesOutline = isOn("Use Outline"),
                                        .usesContents = isOn("Use Toc"),
                                        .expandsFontNames = isOn("Expand Font Name")};
  return DocumentParser(*this, options, ByteRange(*bytes), *prefix).Read();
}

ISMYFILE IsMyFile(const flt::FileCall& call) {
  return ReadPrefix(call.file) ? ISMYFILE_YES : ISMYFILE_NO;
}

}  // namespace wp::v5
