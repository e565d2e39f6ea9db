#include "template_editor/document/stencil_doc.h"

#include <utility>

#include "app_framework/documents/file_reading_and_saving.h"
#include "app_framework/strings.enu.h"
#include "common/message.h"
#include "controls/queries.h"
#include "platform/path.h"
#include "template_editor/document/template_query_check.h"
#include "template_editor/resources/texts.enu.h"
#include "uikit/base/locale_resources.h"
#include "uikit/base/system_error_text.h"

namespace template_editor {
namespace {

using common::FormatPrintf;
using templates::kMaxEncodedText;
using uikit::FastString;

// Returns the query in the encoded form that doesn't depend on the user's language. Returns an empty string
// if it can't be encoded; programs that load the template then use the plain text.
std::string Encode(const std::string& query) {
  std::string stored(kMaxEncodedText, '\0');
  uint32_t size = kMaxEncodedText;
  if (query.empty() || Query_EncodeA(nullptr, query.c_str(), stored.data(), &size) != 0) return {};
  stored.resize(size);
  return stored;
}

std::optional<std::string> Decode(const std::string& stored) {
  std::string query(kMaxEncodedText, '\0');
  const auto length = static_cast<uint32_t>(stored.size());
  if (length > 0 && Query_DecodeA(nullptr, stored.data(), length, query.data(), kMaxEncodedText, 0) != 0)
    return {};
  return query.c_str();
}

// The template contains two queries, `query` and `help`. Both are stored twice: as plain text in the author's
// language, and encoded for all languages. This function replaces the plain text with the decoded queries,
// which are in the user's language. If one of the two can't be decoded, both stay unchanged.
void TakeEncodedTexts(templates::QueryTemplateFile& file) {
  const auto query = Decode(file.encodedQuery), help = Decode(file.encodedHelp);
  if (!query || !help) return;
  if (!query->empty()) file.query = *query;
  if (!help->empty()) file.help = *help;
}

// Returns a warning if readers can't use the query, and otherwise an empty string.
std::string GetQueryWarning(const templates::QueryTemplateFile& file) {
  if (file.query.find_first_not_of(' ') == file.query.npos) return FastString(msg::kTemplateHasNoQuery);
  const std::string error = FindQueryError(file);
  return error.empty() ? "" : FormatPrintf(FastString(msg::kTemplateQueryHasError), {error});
}

}  // namespace

CStencilDoc::CStencilDoc(const CoordinateConverter& metrics, MessageProc showMessage,
                         std::optional<WizardChoices> choices)
    : editor_(metrics, [this] { SetModifiedFlag(); }),
      showMessage_(std::move(showMessage)),
      choices_(std::move(choices)) {}

bool CStencilDoc::Fail(const std::string& message) const {
  showMessage_(message);
  return false;
}

bool CStencilDoc::OnNewDocument() {
  editor_.Load(choices_ ? MakeNewTemplate(*choices_) : MakeNewTemplate());
  SetModifiedFlag(choices_.has_value());
  return true;
}

bool CStencilDoc::OnOpenDocument(const std::string& path) {
  const std::optional<std::string> bytes = app_framework::ReadWholeFile(path);
  if (!bytes) return Fail(FormatPrintf(FastString(msg::kCannotOpenFile), {path}));
  templates::QueryTemplateFile file;
  const templates::ReadResult result = ReadTemplate(*bytes, &file, templates::EndCheck::kLenient);
  if (result == templates::ReadResult::kNotATemplate) return Fail(FastString(msg::kFileIsNoTemplate));
  if (result == templates::ReadResult::kTruncated) return Fail(FastString(msg::kUnexpectedFormat));
  TakeEncodedTexts(file);
  if (const size_t skipped = editor_.Load(file))
    showMessage_(FormatPrintf(FastString(msg::kUnknownControls),
                              {std::string(platform::GetFileName(path)), std::to_string(skipped)}));
  return true;
}

bool CStencilDoc::OnSaveDocument(const std::string& path) {
  templates::QueryTemplateFile file = editor_.ToTemplateFile();
  file.encodedQuery = Encode(file.query);
  file.encodedHelp = Encode(file.help);
  // WriteTemplate always returns a value here, because the editor rejects controls that a file can't hold.
  const int error = app_framework::SaveWholeFile(path, WriteTemplate(file).value());
  if (error)
    return Fail(FormatPrintf(FastString(msg::kCannotSaveTemplate), {path, uikit::GetErrorReason(error)}));
  const std::string warning = GetQueryWarning(file);
  if (std::exchange(lastWarning_, warning) != warning && !warning.empty()) showMessage_(warning);
  return true;
}

}  // namespace template_editor
