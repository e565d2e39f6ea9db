#include "form_compiler.h"

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <set>

#include "dialog_definition_parser.h"
#include "keyboard_mnemonics.h"
#include "platform/code_page.h"

namespace resources {
namespace {

using desk::FormNode;

struct StandardButton {
  const char* word;
  const char* kind;
  int id;
  const char* english;
  const char* german;
};
constexpr StandardButton kStandardButtons[] = {{"ok", "default", 1, "OK", "OK"},
                                               {"cancel", "button", 2, "Cancel", "Abbrechen"},
                                               {"close", "button", 2, "Close",
                                                "Schlie\xDF"
                                                "en"},
                                               {"help", "button", 9, "&Help", "&Hilfe"}};

[[noreturn]] void FailAt(const FormNode& node, const std::string& what) {
  currentPosition.line = node.GetOptionNumber(kLineOption);
  Fail(what);
}

template <typename Visit>
void ForEachNode(FormNode* node, const Visit& visit) {
  visit(node);
  for (FormNode& child : node->children) ForEachNode(&child, visit);
}

// Replaces short forms with what they stand for. An empty "buttons" stands for OK, Cancel and Help, and each
// of these buttons has a short form of its own, such as "ok". The short form "length" stands for the custom
// control "Brixa Length".
void ExpandShortForms(FormNode* node) {
  if (node->kind == "buttons" && node->children.empty()) {
    for (const char* word : {"ok", "cancel", "help"})
      node->children.push_back({word, FormNode::kNoId, "", {{kLineOption, node->Text(kLineOption)}}});
  }
  if (node->kind == "length") {
    node->kind = "custom";
    node->options["class"] = "Brixa Length";
    node->options["field"] = "";
  }
  if (node->kind == "custom" && !node->HasOption("class")) FailAt(*node, "class=\"...\" is missing");
  for (const StandardButton& button : kStandardButtons) {
    if (node->kind != button.word) continue;
    node->kind = button.kind;
    if (node->id == FormNode::kNoId) node->id = button.id;
    if (node->text.empty()) node->text = button.english;
  }
}

void CheckNumbers(FormNode* dialog) {
  std::set<int> used;
  ForEachNode(dialog, [&](FormNode* node) {
    if (node == dialog || node->id == FormNode::kNoId) return;
    if (!used.insert(node->id).second)
      FailAt(*node, "several controls have the number " + std::to_string(node->id));
  });
}

class Translator {
 public:
  Translator(const std::string& wordsFile, bool exists) : file_(wordsFile) {
    if (exists) words_ = ParseTranslations(wordsFile);
    for (const StandardButton& button : kStandardButtons)
      words_[""].emplace(RemoveMnemonic(button.english), button.german);
  }

  void Translate(FormNode* form, const std::string& table) {
    ForEachNode(form, [&](FormNode* node) {
      Translate(&node->text, table);
      for (const char* option : {"tip", "name", "suffix"}) {
        if (node->HasOption(option)) Translate(&node->options[option], table);
      }
    });
  }

  // Stops with an error if any translations are missing. The message lists them in the format of the *.words
  // file, so that they can be copied to this file.
  void Finish() const {
    if (missing_.empty()) return;
    std::string lines;
    for (const std::string& text : missing_) lines += "\n\"" + platform::ToUtf8(text) + "\" = \"\"";
    Fail("translations are missing in " + file_ + ':' + lines);
  }

 private:
  void Translate(std::string* text, const std::string& table) {
    if (std::ranges::none_of(*text, [](uint8_t c) { return isalpha(c); })) return;
    const std::string english = RemoveMnemonic(*text);
    for (const std::string& scope : {table, std::string()}) {
      const auto found = words_[scope].find(english);
      if (found == words_[scope].end() || found->second.empty()) continue;
      *text = found->second;
      return;
    }
    if (std::ranges::count(missing_, english) == 0) missing_.push_back(english);
  }

  std::string file_;
  Translations words_;
  std::vector<std::string> missing_;
};

int KeyByName(const std::string& name) {
  static const std::map<std::string, int> kNames = {
      {"Backspace", 0x08}, {"Tab", 0x09},      {"Enter", 0x0D}, {"Escape", 0x1B}, {"Space", 0x20},
      {"PageUp", 0x21},    {"PageDown", 0x22}, {"End", 0x23},   {"Home", 0x24},   {"Left", 0x25},
      {"Up", 0x26},        {"Right", 0x27},    {"Down", 0x28},  {"Insert", 0x2D}, {"Delete", 0x2E}};
  constexpr int kF1 = 0x70, kFunctionKeys = 24;
  if (name.size() == 1 && (isupper(name[0]) || isdigit(name[0]))) return name[0];
  for (int i = 0; i < kFunctionKeys; ++i) {
    if (name == 'F' + std::to_string(i + 1)) return kF1 + i;
  }
  const auto found = kNames.find(name);
  return found == kNames.end() ? 0 : found->second;
}

// Converts a shortcut such as "Ctrl+Shift+F3" to the options "flags" and "key".
void CompileKeys(FormNode* table) {
  constexpr int kVirtualKey = 1;
  constexpr std::pair<std::string_view, int> kModifiers[] = {{"Ctrl+", 8}, {"Alt+", 16}, {"Shift+", 4}};
  std::set<std::pair<int, int>> used;
  for (FormNode& entry : table->children) {
    std::string name = entry.text;
    int flags = kVirtualKey;
    for (const auto& [prefix, flag] : kModifiers) {
      if (const size_t at = name.find(prefix); at != std::string::npos) {
        name.erase(at, prefix.size());
        flags |= flag;
      }
    }
    const int key = KeyByName(name);
    if (!key || entry.id == FormNode::kNoId) FailAt(entry, "the number of a command and a key expected");
    if (!used.emplace(flags, key).second) FailAt(entry, entry.text + " is defined more than once");
    entry.options["flags"] = std::to_string(flags);
    entry.options["key"] = std::to_string(key);
  }
}

class Compiler {
 public:
  Compiler(const Names& names, bool german, Tables* tables)
      : names_(names), german_(german), tables_(tables) {}

  void CompileFile(const std::string& file, const std::vector<std::string>& files) {
    const std::string wordsFile = std::filesystem::path(file).replace_extension(".deu.words");
    Translator translator(wordsFile, german_ && std::ranges::count(files, wordsFile) > 0);
    for (FormNode& form : ParseForms(file, names_)) {
      if (form.id == FormNode::kNoId) FailAt(form, "a number is missing");
      const std::string kind = form.kind == "page" ? "dialog" : form.kind;
      const std::string table = desk::FormTableName(kind, form.id);
      if (tables_->contains(table)) FailAt(form, table + " is defined more than once in this module");
      indexes_[kind].children.push_back({kind, form.id});
      currentPosition.line = form.GetOptionNumber(kLineOption);
      (*tables_)[table] = kind == "picture" ? ReadPicture(file, form) : Compile(&form, table, &translator);
    }
    translator.Finish();
  }

  std::vector<std::string> Finish() {
    for (const auto& [kind, index] : indexes_) EncodeForm(index, &(*tables_)[desk::FormIndexName(kind)]);
    return pictures_;
  }

 private:
  std::string ReadPicture(const std::string& file, const FormNode& picture) {
    pictures_.push_back(std::filesystem::path(file).parent_path() / platform::ToUtf8(picture.text));
    return ReadWholeFile(pictures_.back());
  }

  std::string Compile(FormNode* form, const std::string& table, Translator* translator) const {
    if (form->kind == "keys") {
      CompileKeys(form);
    } else {
      ForEachNode(form, ExpandShortForms);
      if (form->kind != "menu") CheckNumbers(form);
      if (german_) translator->Translate(form, table);
      // The pages of a property sheet can't use the mnemonics of its Help and Apply buttons.
      AssignMnemonics(form, form->kind != "page" ? "" : german_ ? "hb" : "ha");
    }
    ForEachNode(form, [](FormNode* node) { node->options.erase(kLineOption); });
    std::string bytes;
    EncodeForm(*form, &bytes);
    return bytes;
  }

  const Names& names_;
  bool german_;
  Tables* tables_;
  std::map<std::string, FormNode> indexes_;
  std::vector<std::string> pictures_;
};

}  // namespace

std::vector<std::string> CompileForms(const std::vector<std::string>& files, const Names& names,
                                      bool isGerman, Tables* tables) {
  Compiler compiler(names, isGerman, tables);
  for (const std::string& file : files) {
    if (file.ends_with(".forms")) compiler.CompileFile(file, files);
  }
  return compiler.Finish();
}

}  // namespace resources
