/*
 * Decides whether a file is a WordPerfect document that can be imported, and passes its bytes to
 * `DocumentParser`. `Parse` and `IsMyFile` both open the file through `OpenDocument` and decode
 * the prefix from its first bytes. `Parse` logs why it refuses a prefix, and reads the whole
 * source only after the prefix has passed.
 */
#include "filters/wordperfect/wp6/import_filter.h"

#include "filters/wordperfect/wordperfect.enu.h"
#include "filters/wordperfect/wp6/document_parser.h"
#include "platform/ole/compound_file_reader.h"

namespace wp::v6 {
namespace {

// Opens the document. If the file is a compound file, the document is one of its streams. Returns null if the
// file can't be read.
ole::SourcePtr OpenDocument(const std::string& path) {
  const ole::SourcePtr file = ole::OpenFileSource(path);
  const auto compound = file ? ole::CompoundFileReader::Open(file) : nullptr;
  // A compound file without this stream is returned as a plain file, and a null `file` passes
  // through both steps unchanged.
  const auto stream =
      compound ? compound->Find(ole::kRootEntry, "PerfectOffice_MAIN", ole::kStreamKind) : std::nullopt;
  return stream ? compound->OpenStream(*stream) : file;
}

std::string ReadStart(const ole::DataSource& source) {
  std::string start(std::min<uint64_t>(source.Size(), Prefix::kSize), '\0');
  return source.ReadAt(0, start.data(), start.size()) ? start : "";
}

}  // namespace

int32_t WP6xFromFilter::Parse(const std::string& path) {
  const ole::SourcePtr source = OpenDocument(path);
  if (!source) return TFERR_FILE;
  const std::string start = ReadStart(*source);
  const std::optional<Prefix> prefix = Prefix::Read(start);
  // Only as many bytes as were read are compared. A file that ends within the signature therefore
  // passes this test and is left to the next one.
  if (!Prefix::kSignature.starts_with(start.substr(0, Prefix::kSignature.size())))
    return LogAndReturn(msg::kNoWordPerfectHeader, TFERR_FORMAT);
  if (!prefix) return LogAndReturn(msg::kCannotReadHeader, TFERR_FILE);
  if (!prefix->IsType(Prefix::kDocument) && !prefix->IsType(Prefix::kSettings))
    return LogAndReturn(msg::kNoWordPerfectDocument, TFERR_FORMAT);
  if (prefix->major == 0) return LogAndReturn(msg::kOtherWordPerfectVersion, TFERR_FORMAT);
  if (prefix->key != 0) return LogAndReturn(msg::kPasswordProtected, TFERR_FORMAT, {path});

  const std::optional<std::string> bytes = source->ReadAll();
  if (!bytes) return TFERR_FILE;
  const std::optional<WP_PARSER> parser = WP_PARSER::Open(ByteRange(*bytes), *prefix);
  if (!parser) return LogAndReturn(msg::kNoDocumentIndex, TFERR_FILE);
  return DocumentParser(*this, path, ByteRange(*bytes), *parser).Read(prefix->start);
}

int32_t WP6xFromFilter::LogAndReturn(uint32_t messageId, int32_t result, flt::Inserts inserts) const {
  FltLogMessage(messageId, inserts);
  return result;
}

ISMYFILE IsMyFile(const flt::FileCall& call) {
  const ole::SourcePtr source = OpenDocument(call.file);
  const std::optional<Prefix> prefix = source ? Prefix::Read(ReadStart(*source)) : std::nullopt;
  // Version 2.0 is accepted, but 1.1 isn't, because other major versions need a minor version of
  // at least 2. The key isn't tested, so a password-protected document is still claimed and
  // `Parse` can report the password.
  const bool isMine = prefix && prefix->IsType(Prefix::kDocument) &&
                      (prefix->major == 2 || (prefix->major > 0 && prefix->minor >= 2));
  return isMine ? ISMYFILE_YES : ISMYFILE_NO;
}

}  // namespace wp::v6
