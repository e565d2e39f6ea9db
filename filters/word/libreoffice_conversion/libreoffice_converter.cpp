#include "filters/word/libreoffice_conversion/libreoffice_converter.h"

#include <filesystem>

#include "common/message.h"
#include "filters/kit/file_and_path_utilities.h"
#include "filters/word/model/file_recognition.h"
#include "platform/code_page.h"
#include "platform/ole/data_source.h"
#include "platform/program_launcher.h"

namespace word::converter {
namespace {

namespace fs = std::filesystem;

std::string MakeSettings() {
  static constexpr char kScripting[] = "/org.openoffice.Office.Common/Security/Scripting",
                        kInternet[] = "/org.openoffice.Inet/Settings";
  // LibreOffice loads linked pictures from the internet even if `BlockUntrustedRefererLinks` is set. The
  // proxy settings prevent this, because nothing answers at that address.
  constexpr const char* kValues[][3] = {{kScripting, "DisableMacrosExecution", "true"},
                                        {kScripting, "BlockUntrustedRefererLinks", "true"},
                                        {kInternet, "ooInetProxyType", "2"},
                                        {kInternet, "ooInetHTTPProxyName", "127.0.0.1"},
                                        {kInternet, "ooInetHTTPProxyPort", "1"},
                                        {kInternet, "ooInetHTTPSProxyName", "127.0.0.1"},
                                        {kInternet, "ooInetHTTPSProxyPort", "1"}};
  std::string settings =
      "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<oor:items "
      "xmlns:oor=\"http://openoffice.org/2001/registry\">\n";
  for (const auto& [path, name, value] : kValues) {
    settings += common::FormatPrintf(
        "<item oor:path=\"%s\"><prop oor:name=\"%s\" oor:op=\"fuse\"><value>%s</value></prop></item>\n",
        {path, name, value});
  }
  return settings + "</oor:items>\n";
}

std::string PercentEncoded(std::string_view path) {
  std::string encoded;
  for (const char byte : path) {
    const bool isPlain =
        static_cast<uint8_t>(byte) < 0x80 &&
        (platform::IsAlphanumeric(byte) || std::string_view("/-._").find(byte) != std::string::npos);
    encoded += isPlain ? std::string(1, byte) : common::FormatPrintf("%%%02X", {static_cast<uint8_t>(byte)});
  }
  return encoded;
}

// Returns the path of the converted file, or an empty string if the conversion failed. The exit code of
// LibreOffice can't be used for this, because it is 0 even after a failure.
std::string FindRichText(const std::string& folder) {
  constexpr std::string_view kStart = "{\\rtf";
  std::error_code none;
  for (const fs::directory_entry& file : fs::directory_iterator(folder, none))
    if (flt::ReadFileStart(file.path(), kStart.size()) == kStart) return file.path();
  return {};
}

}  // namespace

bool LibreOfficeConverter::PrepareProfile() {
  if (folder_.Create() != 0) return false;
  const fs::path root = folder_.GetPath(), user = root / "profile/user";
  std::error_code error;
  if (fs::remove_all(root / "out", error); error) return false;
  for (const fs::path& folder : {root / "out", root / "temp", user})
    if (fs::create_directories(folder, error); error) return false;
  // Write the settings before each conversion, because LibreOffice changes this file and may have been
  // stopped while writing it.
  return ole::WriteFile(user / "registrymodifications.xcu", MakeSettings());
}

LibreOfficeConverter::Result LibreOfficeConverter::ConvertToRtf(const std::string& documentPath,
                                                                uint32_t timeOut,
                                                                const std::function<void()>& onWait,
                                                                std::string* rtfPath) {
  const std::string program = FindOffice();
  if (program.empty()) return kMissing;
  if (!PrepareProfile()) return kNoFolder;
  const std::string root = fs::absolute(folder_.GetPath()), out = root + "/out";
  const platform::ProgramCall call{
      .arguments = {program, "-env:UserInstallation=file://" + PercentEncoded(root) + "/profile",
                    "--headless", "--norestore", "--nolockcheck", "--convert-to", "rtf:Rich Text Format",
                    "--outdir", out, fs::absolute(documentPath)},
      // If LibreOffice is stopped, it leaves temporary files behind. In this folder, they are deleted later.
      .variables = {"TMPDIR=" + root + "/temp"},
      .isQuiet = true};
  const platform::ProgramResult run = platform::RunProgram(
      call,
      [&] {
        onWait();
        return true;
      },
      timeOut);
  if (run.kind == platform::ProgramResult::kNotStarted) return kMissing;
  if (run.kind == platform::ProgramResult::kTimedOut) return kTimedOut;
  *rtfPath = FindRichText(out);
  return run.kind != platform::ProgramResult::kExited || rtfPath->empty() ? kNotOpened : kDone;
}

}  // namespace word::converter
