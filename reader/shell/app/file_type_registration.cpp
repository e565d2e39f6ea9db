/*
 * Writes and removes the settings entries that connect the reader's file extensions with their
 * names, descriptions, icons and open commands. Registration compares each entry with the stored
 * value, collects the differences in one batch and commits them at the end, so a start that finds
 * everything in place queues no writes. Removal uses the same table of types, but works through
 * the machine root and the user root separately, with a batch for each.
 */
#include "reader/shell/app/file_type_registration.h"

#include "platform/code_page.h"
#include "platform/dynamic_library_loading.h"
#include "platform/path.h"
#include "reader/shell/model/main_window_settings.h"
#include "reader/shell/resources/frame.enu.h"
#include "uikit/base/locale_resources.h"

namespace reader::shell {
namespace {

using uikit::Key;
using uikit::KeyRoot;

struct FileType {
  const char* extension;
  std::string name;
  // A string ID in the resource module, not the text itself.
  uint32_t description;
  // Appended to the program's path to form the icon entry, so it begins with a comma.
  const char* icon;
};

std::vector<FileType> FileTypes() {
  return {{".tav", "Infobase", msg::kInfobaseType, ",1"},
          {".sdw", "ShadowFile", msg::kShadowFileType, ",2"},
          {".tvl", "Brixa.Link", msg::kShortcutType, ",3"}};
}

// Deletes the reader's own settings, but keeps the lists in which other modules, such as extensions, have
// registered themselves. Other programs also use these lists, and the modules wouldn't register again.
void DeleteSettings(const Key& reader) {
  for (const std::string& name : reader.GetSubkeyNames()) {
    const bool isTheirs =
        platform::EqualNoCase(name, "Extensions") || platform::EqualNoCase(name, "QueryComponents");
    if (!isTheirs) reader.Delete(name);
  }
  // The key itself stays, because the kept lists lie below it. So its values must be deleted one
  // by one.
  for (const uikit::KeyValue& value : reader.GetValues()) reader.DeleteValue(value.name);
}

}  // namespace

bool Brevio_DoRegServer() {
  uikit::KeyBatch batch;
  const Key seen(KeyRoot::kBoth, uikit::kClassesPath), users(KeyRoot::kUser, uikit::kClassesPath);
  const Key installed(KeyRoot::kMachine, uikit::kClassesPath);
  const auto write = [&](const std::string& path, const std::string& text, std::string_view name = {}) {
    // An entry that differs goes to the user's settings if the path already exists there,
    // otherwise to the installation's settings.
    if (seen.GetSubkey(path).Read(name) == text) return;
    (users.GetSubkey(path).Exists() ? users : installed).InBatch(batch).GetSubkey(path).Write(name, text);
  };
  const std::string program = platform::GetProgramPath();
  const std::string open = "[Open(\"%1\")]";
  // Always describe the file types in English, not in the user's language. Otherwise, readers with different
  // languages would overwrite each other's descriptions every time they start.
  const uikit::ResourceModule* texts = uikit::g_hinstResource->GetEnglishModule()
                                           ? uikit::g_hinstResource->GetEnglishModule()
                                           : uikit::g_hinstResource;
  for (const FileType& type : FileTypes()) {
    // For example, ".tav" gets the text "Infobase", and the entries below "Infobase" then hold the
    // description, the icon (program path plus ",1") and the commands.
    write(type.extension, type.name);
    write(type.name, texts->GetString(type.description));
    write(type.name + "\\DefaultIcon", program + type.icon);
    write(type.name + "\\shell\\open\\command", '"' + program + '"');
    write(type.name + "\\shell\\open\\ddeexec", open);
    // This name and the topic below must match the service and topic that the reader listens on in
    // external_command_receiver.cpp. The command line above contains no file, so the path arrives
    // in the Open command.
    write(type.name + "\\shell\\open\\ddeexec\\Application", "Brevio");
    write(type.name + "\\shell\\open\\ddeexec\\ifexec", open);
    write(type.name + "\\shell\\open\\ddeexec\\topic", "system");
  }
  if (const std::string sample = platform::FindFileAnyCase(platform::GetDir(program), "template.bin");
      !sample.empty()) {
    write(".tav\\Infobase\\ShellNew", sample, "FileName");
  }
  return batch.CommitWithUserFallback();
}

void Brevio_DoUnRegServer() {
  for (const KeyRoot root : {KeyRoot::kMachine, KeyRoot::kUser}) {
    uikit::KeyBatch batch;
    const Key top = Key(root, "").InBatch(batch);
    if (root == KeyRoot::kMachine) {
      // The kept lists are preserved for the machine root. For the user root, the whole key is
      // deleted, including any such lists in it.
      DeleteSettings(top.GetSubkey(kReaderKey));
    } else {
      top.Delete(kReaderKey);
    }
    top.Delete(kHelpReaderKey);
    for (const FileType& type : FileTypes()) {
      top.GetSubkey(uikit::kClassesPath).Delete(type.extension);
      top.GetSubkey(uikit::kClassesPath).Delete(type.name);
    }
    batch.Commit();
  }
}

}  // namespace reader::shell
