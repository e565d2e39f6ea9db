// Shows a query template, a form that is stored in an infobase, as a query dialog.
#include <algorithm>

#include "controls/base/library_startup.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/queries/strings.enu.h"
#include "controls/query_dialogs/query_dialog.h"
#include "controls/template_form/query_template_to_dialog_conversion.h"
#include "controls/templates/control_kinds.h"
#include "controls/templates/query_template_expansion.h"
#include "platform/code_page.h"
#include "query/conversion/field_references_in_stored_queries.h"
#include "query/conversion/query_translation_dispatcher.h"

namespace controls {
namespace {

using namespace desk;
using namespace templates;

std::string ReadObject(tagTAV* infobase, const char* name) {
  tagTAVID id;
  tagTAVOBJECT* opened = nullptr;
  Check(Tav_GetObjectIDA(infobase, kTemplateClass, name, &id));
  Check(Tav_OpenObject(infobase, &id, TAVOBJECT_DIRECT, &opened));
  // From here on the object is closed on every way out, including when a Check below throws.
  const std::unique_ptr<tagTAVOBJECT, decltype(&Tav_CloseObject)> object(opened, Tav_CloseObject);
  uint32_t size = 0, read = 0;
  Check(Tav_GetObjectSize(opened, &size));
  std::string bytes(size, '\0');
  if (size > 0) Check(Tav_ReadObject(opened, bytes.data(), size, &read));
  // The string keeps only the bytes that were read: if the size is 100 but 80 arrive, it has 80.
  // An empty object gives an empty string without a read.
  bytes.resize(read);
  return bytes;
}

// Reads a query template. If its queries are stored in the form that doesn't depend on the language, their
// keywords are converted to the user's language.
QueryTemplateFile QueryTemplate_Read(tagTAV* infobase, const char* name) {
  QueryTemplateFile file;
  const ReadResult result = ReadTemplate(ReadObject(infobase, name), &file);
  // The version is tested before the result, so that a template of another version gets the
  // message about its version, even if it couldn't be read.
  if (file.header.firstVersion != 1 || file.header.secondVersion != 1)
    Fail(ZRCTRL_FAILED, msg::kUnknownTemplateVersion);
  if (result != ReadResult::kRead) Fail(ZRCTRL_FAILED, msg::kNotAQueryTemplate);
  // A template needs at least one edit control, since the dialog is built around a field to type
  // in. Class names are compared without regard to case.
  const auto isField = [](const CDlgItem& item) { return platform::EqualNoCase(item.className, kEditClass); };
  if (std::ranges::none_of(file.items, isField)) Fail(ZRCTRL_FAILED, msg::kTemplateWithoutField);

  query::QueryTranslationDispatcher components(GetLibraryLocale());
  // std::tie makes pairs of references, so assigning to `plain` changes `file` itself. If a text
  // is empty or can't be decoded, the plain text from the file remains.
  for (const auto& [stored, plain] :
       {std::tie(file.encodedQuery, file.query), std::tie(file.encodedHelp, file.help)}) {
    if (stored.empty()) continue;
    if (query::ComponentResult decoded = components.Decode(query::UpdateItemNames(infobase, stored));
        decoded.code == QUERY_OK)
      plain = std::move(decoded.text);
  }
  // This has to follow the decoding, which may replace the query. A query that consists of just a
  // prefix or blanks counts as missing.
  if (query::SplitPrefix(file.query).query.find_first_not_of(' ') == std::string_view::npos)
    Fail(ZRCTRL_FAILED, msg::kTemplateWithoutQuery);
  return file;
}

class TemplateDialog : public QueryDialog {
 public:
  // The component is chosen by the template's query alone; the empty parameters keep the caller's
  // component out of the choice. The base class is initialized before file_, so `file` still has
  // its contents when ComponentFor reads it.
  TemplateDialog(ZWND parent, tagQUERYDLGA& parameters, QueryTemplateFile file)
      : QueryDialog(0, parent, parameters, ConnectToBinder(ComponentFor(file.query, {}), parameters), ""),
        file_(std::move(file)),
        form_(ToStoredDialog(file_, Purpose::kQueryDialog)),
        text_(query::SplitPrefix(file_.query).query) {}

  int32_t Run() { return QueryDialog::Run(&form_); }

 private:
  bool UpdateData(bool) override {
    // The base version isn't called, because it would overwrite the first field with the empty
    // initial query.
    CheckFirstRadioButtons(Window(), form_);
    return true;
  }
  void OnHelp(int) override { SendHelp(QUERYDLG_TEMPLATE, file_.help.c_str()); }

  QueryTemplateExpansion Expand(int edited) const {
    // Each control is asked for both its text and its check mark, so the expansion can use
    // whichever it needs.
    const auto valueOf = [&](int id) {
      return ControlValue{Dlg_Text(Window(), id), Dlg_IsChecked(Window(), id)};
    };
    return ExpandTemplate(text_, valueOf, edited);
  }

  // 0 stands for no edited field, since the position of a field doesn't matter here.
  std::string GetQuery() override { return Expand(0).query; }

  std::optional<std::string> PrepareQueryForCaller(const std::string& query) override {
    if (query.size() >= kMaxExpansion) return {};
    // text_ is the end of file_.query, so the difference in length is the length of the prefix. If
    // the query has 20 characters and text_ has 15, the first 5 are put back before the expanded
    // query. An expansion that reaches kMaxExpansion gives no query.
    return file_.query.substr(0, file_.query.size() - text_.size()) + query;
  }

  FieldContext GetFieldContext(int field) override {
    const QueryTemplateExpansion expansion = Expand(field);
    if (!expansion.editedStart) return {};
    // The field's text must stand unchanged in the expansion, because its length gives the end. If
    // it starts at 4 and is "cat", the end is 7: the context is the first 4 characters and all
    // from 7 on. A field without a position has an empty context.
    const size_t end = *expansion.editedStart + Dlg_Text(Window(), field).size();
    return {expansion.query.substr(0, *expansion.editedStart), expansion.query.substr(end)};
  }

  // The order of these members matters: form_ is made from file_, and text_ points into
  // file_.query. Therefore file_ must come first and must not change.
  const QueryTemplateFile file_;
  const StoredDialog form_;
  const std::string_view text_;  // the template's query without the prefix that names a query component
};

}  // namespace
}  // namespace controls

using namespace controls;

int32_t Query_TemplateExA(ZWND parent, const char* name, tagQUERYDLGA* dialog) {
  return Guarded([&] {
    // ConnectToBinder makes the same check, but too late for this function, which needs the binder
    // to read the template first.
    if (!dialog->binder) Fail(ZRCTRL_FAILED, msg::kDialogNotShown);
    return TemplateDialog(parent, *dialog, QueryTemplate_Read(Tav_GetBinderTav(dialog->binder), name)).Run();
  });
}

int32_t Query_TemplateA(ZWND parent, tagTAVBINDER* binder, const char* name, tagQUERYHISTORY* history,
                        char* query, uint32_t size, int32_t* checkedBranches, int32_t* applyToAll) {
  tagQUERYDLGA parameters = MakeDialogParameters(binder, history, query, size, checkedBranches, applyToAll);
  const int32_t result = Query_TemplateExA(parent, name, &parameters);
  // As in Query_DialogA, the values are copied back even if the dialog fails.
  StoreIfNotNull(checkedBranches, parameters.checkedBranches);
  StoreIfNotNull(applyToAll, parameters.applyToAll);
  return result;
}
