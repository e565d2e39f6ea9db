/*
 * Decides whether a file could run as a program, and finds a description of its type for the user.
 * Name and content are judged separately, each by Qt's MIME database and by the library's own
 * rules, and a single match is enough. A harmless name therefore can't outweigh the content of a
 * program, nor the other way round.
 */
#include "controls/file_type/file_type_detection.h"

#include <QMimeDatabase>
#include <algorithm>

#include "common/ascii_case.h"

namespace controls {
namespace {

// MIME types of files that can run code. Types that are derived from these are also regarded as executable.
constexpr const char* kExecutableTypes[] = {"application/x-executable",
                                            "application/x-sharedlib",
                                            "application/x-pie-executable",
                                            "application/x-ms-dos-executable",
                                            "application/vnd.microsoft.portable-executable",
                                            "application/x-msdownload",
                                            "application/x-msi",
                                            "application/x-ms-shortcut",
                                            "application/x-mswinurl",
                                            "application/x-desktop",
                                            "application/x-java",
                                            "application/x-java-archive",
                                            "application/x-java-jnlp-file",
                                            "application/x-php",
                                            "application/x-python-bytecode",
                                            "application/vnd.debian.binary-package",
                                            "application/x-rpm",
                                            "application/vnd.flatpak",
                                            "application/vnd.flatpak.ref",
                                            "application/vnd.flatpak.repo",
                                            "application/vnd.snap",
                                            "application/x-xpinstall",
                                            "text/tcl",
                                            "text/vbscript"};

// Extensions of files that can run code. The MIME types aren't sufficient, because they differ between
// systems, and include few types of programs for other operating systems.
constexpr std::string_view kExecutableExtensions =
    " apk appimage bash bat bin class cmd com cpl csh deb desktop dll exe flatpak flatpakref hta jar jnlp js "
    "jse ksh "
    "lnk lua msi msp oxt php pif pl ps1 py pyc pyw rb reg rpm run scr sh snap so tcl url vbe vbs wsf wsh "
    "zsh ";

// A ZIP file starts with a header of 30 bytes, which the name of its first entry follows.
constexpr size_t kFirstNameInZip = 30;

bool HasExecutableExtension(std::string_view name) {
  // Ignores dots and spaces at the end, so "a.exe. " is treated like "a.exe". A name of nothing
  // else becomes empty and has no extension.
  name = name.substr(0, name.find_last_not_of(". ") + 1);
  // Only the last extension counts: "a.sh.pdf" is looked up as "pdf". The search includes a space
  // on both sides, so that "a.s" doesn't match a part of "sh". A name without a dot, such as
  // "exe", has no extension.
  const size_t dot = name.rfind('.');
  return dot != name.npos &&
         kExecutableExtensions.find(' ' + common::ToAsciiLower(name.substr(dot + 1)) + ' ') != name.npos;
}

bool HasExecutableContent(std::string_view bytes) {
  // A manifest marks a Java archive, unless the first entry is "mimetype", as in OpenDocument
  // files, which may contain a manifest too. std::min is needed because substr throws if the
  // position is beyond the end, as it would be with a file of 4 bytes.
  const bool isJavaArchive = bytes.starts_with("PK") && bytes.find("META-INF/MANIFEST.MF") != bytes.npos &&
                             !bytes.substr(std::min(kFirstNameInZip, bytes.size())).starts_with("mimetype");
  // The first three marks count only at the very start. The header of a desktop entry is searched
  // for everywhere, because blank lines or comments may precede it.
  return bytes.starts_with("#!") || bytes.starts_with("\177ELF") || bytes.starts_with("MZ") ||
         bytes.find("[Desktop Entry]") != bytes.npos || isJavaArchive;
}

bool IsExecutableType(const QMimeType& type) {
  return std::ranges::any_of(kExecutableTypes, [&](const char* running) { return type.inherits(running); });
}

}  // namespace

FileType DetectFileType(std::string_view name, std::string_view beginning) {
  const QMimeDatabase types;
  const QString fileName = QString::fromUtf8(name.data(), std::ssize(name));
  const QByteArray data(beginning.data(), std::ssize(beginning));
  // Looks at the content without the name, so that the extension can't influence this result.
  const QMimeType byContent = types.mimeTypeForData(data);
  const bool isExecutableContent = IsExecutableType(byContent) || HasExecutableContent(beginning);
  // Several types can claim the same file name. One executable type among them is enough.
  const bool isExecutableName = HasExecutableExtension(name) ||
                                std::ranges::any_of(types.mimeTypesForFileName(fileName), IsExecutableType);
  // If the content is a program, but the name looks harmless, describe the type of the content.
  const QMimeType shown =
      isExecutableContent && !isExecutableName ? byContent : types.mimeTypeForFileNameAndData(fileName, data);
  return {shown.comment().toStdString(), isExecutableContent || isExecutableName};
}

}  // namespace controls
