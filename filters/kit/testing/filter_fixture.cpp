/*
 * Connects a filter to test sessions, runs it from opening to end and returns its output as text.
 * Readers and chain filters send their codes to `printer_`, while a writer gets codes parsed from
 * a string and leaves a file that is read back. `end` is called even if the file can't be opened.
 * Log calls go through the sessions and reach the fixture by the `bench` pointer.
 */
#include "filters/kit/testing/filter_fixture.h"

#include <fstream>

#include "filters/kit/file_overwrite_protection.h"
#include "uikit/base/locale_resources.h"

namespace flt {

FilterFixture::FilterFixture() {
  constexpr uint32_t kEnglish = 1033;
  // The log functions below can't capture anything, so this pointer is their way back to the
  // fixture. Their casts are valid because the session passed to them is `tool_`, which is a
  // `Tool`.
  sessions_.tool.bench = this;
  tool_.resources = uikit::LoadLocaleDLL(nullptr, kEnglish, "Fxr%s%s");
  tool_.log = [](tagTOOLSESSION* tool, const tagFLTPOSINFO* position, const char* text, uintptr_t first,
                 uintptr_t second) {
    static_cast<Tool*>(tool)->bench->Log(position, false, text, first, second);
  };
  session_.tool = &tool_;
  session_.log = [](tagFLTSESSION* session, const tagFLTPOSINFO* position, const char* text, uintptr_t first,
                    uintptr_t second) {
    static_cast<Tool*>(session->tool)->bench->Log(position, true, text, first, second);
  };
  session_.sink = frameworkCodes_.GetSink();
  session_.parseDepth = 0;
  frameworkCodes_.getResult = [](const Code& code) {
    return code.code == TF_STATUS_UPDATE ? TFERR_OK : TFERR_NOT_HANDLED;
  };
}

FilterStartInfo FilterFixture::Start(std::string_view options) {
  // The returned info has a raw pointer to the reader, so `options_` keeps the reader for as long
  // as the fixture exists.
  options_.push_back(OpenOptions(nullptr, options));
  return {&session_, options_.back().get(), toolName_, printer_.GetSink()};
}

std::string FilterFixture::WriteTestFile(const std::string& path, std::string_view bytes) {
  // The temporary stream is destroyed at the end of this statement, so the file is complete when
  // the path is returned. Binary mode keeps line feeds unchanged on Windows.
  std::ofstream(path, std::ios::binary) << bytes;
  return path;
}

std::string FilterFixture::Get(const std::string& path) {
  return ReadFileStart(path).value_or("(no file)");
}

std::string FilterFixture::Parse(const tagFLTFROMINFO& reader, const std::string& path) {
  int error = 0;
  const uikit::StreamPtr stream =
      reader.mode == FLTMODE_STREAM ? OpenInputStream(&tool_, path, &error) : nullptr;
  void* file = stream ? static_cast<void*>(stream.get()) : const_cast<char*>(path.c_str());
  const CodeSink next = printer_.GetSink();
  // Lets `Log` ask the reader for its position while it parses. It is reset before `end`, after
  // which the reader must not be asked.
  parsing_ = &reader;
  const int32_t result =
      error ? TFERR_NOT_FOUND : reader.parse(reader.instance, file, next.procedure, next.context);
  parsing_ = nullptr;
  reader.end(reader.instance);
  GetInputAndOutputFiles(&tool_).referencedFiles.LogIncludedFiles(&tool_);
  return AppendResult(printer_.TakeText(), result);
}

std::string FilterFixture::SendCodes(const tagFLTTOINFO& writer, std::string_view codes) {
  int error = 0;
  uikit::StreamPtr stream =
      writer.mode == FLTMODE_STREAM ? CreateOutputStream(&tool_, outputName_, &error) : nullptr;
  session_.outputName = outputName_;
  session_.draft = &draft_;
  int32_t result =
      error ? TFERR_FILE
            : writer.open(writer.instance, stream ? static_cast<void*>(stream.get()) : outputName_.data());
  if (!result) {
    result = SendPrintedCodes(codes, {writer.write, writer.instance});
    // The writer is closed even if a code failed, but then the earlier error is the one that is
    // reported.
    const int32_t closed = writer.close(writer.instance);
    if (!result) result = closed;
  }
  writer.end(writer.instance);
  // Closes the file before the draft is committed and the output is read back.
  stream.reset();
  session_.draft = nullptr;
  if (result) draft_.Discard();
  if (draft_.Commit()) result = TFERR_FILE;
  return AppendResult(Get(outputName_), result);
}

std::string FilterFixture::SendCodes(const tagFLTCHAININFO& filter, std::string_view codes) {
  // The blank keeps the final code apart from the last word, which could otherwise become
  // END_PARA0. The final code isn't sent if an earlier one gets a negative answer.
  const int32_t result = SendPrintedCodes(std::string(codes) + " 0", {filter.write, filter.instance});
  filter.end(filter.instance);
  return AppendResult(printer_.TakeText(), result);
}

std::string FilterFixture::AppendResult(std::string text, int32_t result) {
  return result ? text + " => " + std::to_string(result) : text;
}

void FilterFixture::Log(const tagFLTPOSINFO* position, bool wantsPosition, const char* text, uintptr_t first,
                        uintptr_t second) {
  if (!text) return;
  const ParsedMessage message = ParseMessage(text);
  // Declared outside the condition, because `position` may point to it until the line is
  // formatted.
  tagFLTPOSINFO asked;
  if (!position && wantsPosition && message.HasFlag('P') && parsing_ &&
      parsing_->request(parsing_->instance, FLTREQUEST_POSITION, &asked, 0) == 0) {
    position = &asked;
  }
  log_.push_back(message.FormatLine(position, message.FormatRawArguments(first, second)));
}

}  // namespace flt
