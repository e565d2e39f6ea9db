/*
 * Describes a file's type with Qt's MIME database and asks the xdg-mime tool which program opens
 * it. The MIME name that GetFileType returns is what GetDefaultProgram passes to the tool.
 */
#include "dialogs/links/mime_type_lookup.h"

#include <QMimeDatabase>
#include <QProcess>

#include "platform/program_launcher.h"

namespace dialogs {

FileType GetFileType(const std::string& path) {
  const QMimeType type =
      QMimeDatabase().mimeTypeForFile(QString::fromStdString(path), QMimeDatabase::MatchExtension);
  QStringList extensions;
  // Qt returns suffixes without a dot, so "pdf" becomes ".PDF".
  for (const QString& suffix : type.suffixes()) extensions.append('.' + suffix.toUpper());
  return {type.name().toStdString(), extensions.join(' ').toStdString(),
          type.genericIconName().toStdString()};
}

std::string GetDefaultProgram(const FileType& type) {
  constexpr int kTimeoutMilliseconds = 2000;
  const std::string tool = platform::FindProgram("xdg-mime");
  if (tool.empty()) return {};
  QProcess query;
  query.start(QString::fromStdString(tool), {"query", "default", QString::fromStdString(type.name)});
  // Blocks the caller for up to two seconds. The result is also false if the tool couldn't be
  // started.
  if (!query.waitForFinished(kTimeoutMilliseconds)) return {};
  const std::string entry = query.readAllStandardOutput().trimmed().toStdString();
  // "okular.desktop" becomes "okular". Without this suffix, `rfind` returns `npos` and the entry
  // stays whole, so empty output gives an empty string.
  return entry.substr(0, entry.rfind(".desktop"));
}

}  // namespace dialogs
