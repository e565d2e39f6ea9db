#include "keyboard_mnemonics.h"

#include <cctype>
#include <vector>

#include "dialog_definition_parser.h"
#include "platform/code_page.h"
#include "text_reading_and_parse_errors.h"

namespace resources {
namespace {

using desk::FormNode;

constexpr int kOk = 1;
constexpr int kCancel = 2;

char Lower(char c) {
  return static_cast<char>(tolower(static_cast<uint8_t>(c)));
}

char GetMnemonic(const std::string& text) {
  for (size_t at = 0; at + 1 < text.size(); ++at) {
    if (text[at] == '&' && text[++at] != '&') return Lower(text[at]);
  }
  return 0;
}

bool TakesMnemonic(const FormNode& node) {
  for (const char* kind : {"label", "check", "radio", "button", "default", "group", "tab", "item", "popup"}) {
    if (node.kind == kind) return !node.text.empty();
  }
  return false;
}

bool IsStatic(const FormNode& node) {
  return node.kind == "text" || node.kind == "picture" || node.kind == "progress" ||
         node.HasOption("nofocus");
}

// Reports whether a text needs a mnemonic. OK and Cancel don't, because the user can press Enter and Escape
// instead. Group boxes don't, because the controls in them have their own mnemonics.
bool WantsMnemonic(const FormNode& node) {
  return !GetMnemonic(node.text) && node.kind != "group" &&
         !(node.kind != "item" && (node.id == kOk || node.id == kCancel));
}

// Collects the texts that are visible at the same time. Adds tabs and submenus to `inner` without collecting
// the texts inside them, because those are visible only while the tab or submenu is open.
void Collect(FormNode* node, std::vector<FormNode*>* texts, std::vector<FormNode*>* inner) {
  for (FormNode& child : node->children) {
    const bool namesText = child.kind == "label" && &child != &node->children.back() && IsStatic((&child)[1]);
    if (TakesMnemonic(child) && !namesText) texts->push_back(&child);
    if (child.kind == "popup" || child.kind == "tab") {
      inner->push_back(&child);
    } else {
      Collect(&child, texts, inner);
    }
  }
}

void Assign(std::string* text, bool atWordStart, std::string* taken) {
  for (size_t at = 0; at < text->size(); ++at) {
    const char c = (*text)[at];
    const char before = at ? (*text)[at - 1] : ' ';
    if (c == '%') return;  // an & must not be inserted into a placeholder such as %s
    if (!isalnum(static_cast<uint8_t>(c)) || before == '&' || (atWordStart && before != ' ')) continue;
    if (taken->find(Lower(c)) != std::string::npos) continue;
    *taken += Lower(c);
    text->insert(at, 1, '&');
    return;
  }
}

}  // namespace

void AssignMnemonics(FormNode* form, const std::string& reservedLetters) {
  std::vector<FormNode*> texts, inner;
  Collect(form, &texts, &inner);
  std::string taken = reservedLetters;
  for (const FormNode* node : texts) {
    const char mnemonic = GetMnemonic(node->text);
    if (!mnemonic) continue;
    currentPosition.line = node->GetOptionNumber(kLineOption);
    if (taken.find(mnemonic) != std::string::npos)
      Fail("the mnemonic of \"" + platform::ToUtf8(node->text) +
           "\" is already in use; remove the & to get a free mnemonic automatically");
    taken += mnemonic;
  }
  for (const bool atWordStart : {true, false}) {
    for (FormNode* node : texts) {
      if (WantsMnemonic(*node)) Assign(&node->text, atWordStart, &taken);
    }
  }
  for (FormNode* node : inner) AssignMnemonics(node, node->kind == "tab" ? taken : "");
}

}  // namespace resources
