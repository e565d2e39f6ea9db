#include "platform/desk/resources.h"

#include <QCoreApplication>
#include <QLibraryInfo>
#include <QTranslator>

#include "platform/desk/desktop.h"
#include "platform/desk/dialogs/current_ui_language.h"
#include "platform/desk/dialogs/dialog_resource_format.h"
#include "platform/desk/picture.h"
#include "platform/dynamic_library_loading.h"
#include "platform/embedded_resource.h"

namespace desk {
namespace {

bool german = false;

std::optional<std::string_view> Find(void* module, const char* table, uint32_t number) {
  if (!module) return std::nullopt;
  const auto find = reinterpret_cast<platform::FindResourceProc>(
      platform::FindModuleProcedure(module, platform::kFindResource));
  size_t size = 0;
  const uint8_t* bytes = find ? find(table, number, &size) : nullptr;
  if (!bytes) return std::nullopt;
  return std::string_view(reinterpret_cast<const char*>(bytes), size);
}

// Reads a tree of nodes. If the data is incomplete, the missing bytes are read as zeros.
class FormReader {
 public:
  explicit FormReader(std::string_view bytes) : rest_(bytes) {}

  FormNode Node() {
    FormNode node;
    node.kind = Text();
    node.id = static_cast<int>(Number());
    node.text = Text();
    for (uint32_t count = Number(); count > 0 && !rest_.empty(); --count) {
      std::string name = Text();
      node.options[name] = Text();
    }
    for (uint32_t count = Number(); count > 0 && !rest_.empty(); --count) node.children.push_back(Node());
    return node;
  }

 private:
  std::string_view Take(size_t size) {
    const std::string_view taken = rest_.substr(0, size);
    rest_.remove_prefix(taken.size());
    return taken;
  }
  uint32_t Number() {
    uint32_t value = 0, shift = 0;
    for (const uint8_t byte : Take(4)) value |= uint32_t{byte} << std::exchange(shift, shift + 8);
    return value;
  }
  std::string Text() { return std::string(Take(Number())); }

  std::string_view rest_;
};

// Provides Qt's German texts, except for the names of some keys. These keys get the same names as in our own
// menus.
class GermanTranslator : public QTranslator {
  QString translate(const char* context, const char* text, const char* remark, int count) const override {
    constexpr std::pair<std::string_view, const char*> kKeys[] = {
        {"Return", "Eingabe"}, {"Enter", "Eingabe"}, {"Up", "Auf"}, {"Down", "Ab"}};
    if (std::string_view(context) == "QShortcut") {
      for (const auto& [key, name] : kKeys)
        if (key == text) return QString::fromLatin1(name);
    }
    return QTranslator::translate(context, text, remark, count);
  }
};

}  // namespace

std::optional<FormNode> LoadForm(void* module, const std::string& tableName) {
  const auto bytes = Find(module, tableName.c_str(), 0);
  if (!bytes) return std::nullopt;
  return FormReader(*bytes).Node();
}

std::optional<std::string_view> Res_Text(void* module, uint32_t resourceId) {
  return Find(module, nullptr, resourceId);
}

Picture Res_Picture(void* module, uint32_t resourceId) {
  const auto bytes = Find(module, FormTableName("picture", resourceId).c_str(), 0);
  return bytes ? Picture::FromBytes(*bytes) : Picture();
}

std::optional<std::vector<KeyEntry>> Res_Keys(void* module, uint32_t resourceId) {
  const std::optional<FormNode> table = LoadForm(module, FormTableName("keys", resourceId));
  if (!table) return std::nullopt;
  std::vector<KeyEntry> keys;
  for (const FormNode& key : table->children) {
    keys.push_back({static_cast<uint8_t>(key.GetOptionNumber("flags")),
                    static_cast<uint16_t>(key.GetOptionNumber("key")), static_cast<uint16_t>(key.id)});
  }
  return keys;
}

std::vector<uint32_t> Res_ListIds(void* module, std::string_view kind) {
  std::vector<uint32_t> numbers;
  const FormNode index = LoadForm(module, FormIndexName(kind)).value_or(FormNode());
  for (const FormNode& entry : index.children) numbers.push_back(entry.id);
  return numbers;
}

void Res_SetToolkitLanguage(uint32_t locale) {
  constexpr uint32_t kLanguageBits = 0x3FF, kGerman = 7;
  Desk_InitializeToolkit();
  static QTranslator* const translator = new GermanTranslator;
  QCoreApplication::removeTranslator(translator);
  german = (locale & kLanguageBits) == kGerman;
  if (german && translator->load("qtbase_de", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
    QCoreApplication::installTranslator(translator);
}

bool IsToolkitGerman() {
  return german;
}

}  // namespace desk
