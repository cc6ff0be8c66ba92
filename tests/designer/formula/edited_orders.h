// A report over the orders of a SQLite database, for the formula editors.
#pragma once
#include "designer/fields/tree_ids.h"
#include "designer/formula/editor.h"
#include "designer/formula/editor_frame.h"
#include "platform/window/script.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "support/dialog_look.h"
#include "support/orders_database.h"

namespace vr {

constexpr uint16_t kFieldTree = kFieldTreeId, kFunctionTree = kFieldTree + 1, kOperatorTree = kFieldTree + 2,
                   kTools = 59392;

class EditedOrders {
 public:
  EditedOrders();
  ~EditedOrders();

  RDReportDocument& document() const { return *document_; }
  RDReportDefinition& definition() const { return *document_->GetReportDefinition(); }
  RDFieldManager& fields() const { return definition().GetFieldManager(); }
  SqliteDatabase& database() { return *database_; }

  RDFormulaFieldDefinition& formula(std::string name, std::string text = {}, FLSyntax = FLSyntax::Vantrel);
  RDFormulaFieldDefinition* find(std::string_view name) const {
    return fields().FindFormulaFieldByName(name);
  }
  std::string stored() const;  // the report's records
  // Shows the field in the details and prints them, in the order of the orders. Amounts are plain numbers.
  std::string print(RDFieldDefinition&);
  std::string select(const std::string& column);  // the same from the database

 private:
  struct Folder;
  std::unique_ptr<Folder> folder_;
  std::unique_ptr<SqliteDatabase> database_;
  Kept<RDReportDocument> document_;
};

// The user's steps in the editor, whose text stands in the pane with a bar or brackets at the selection.
struct EditorScript : DialogScript {
  EditorScript() : DialogScript(FormulaEditorFrame::kFrame) {}
  EditorScript& shows(const std::string& text);
  EditorScript& opens(uint16_t tree, const std::string& branch);  // and what is around it
  EditorScript& writes(const std::string& text);                  // in place of what stands there
  EditorScript& titled(const std::string& title);
  EditorScript& tool(const std::string& name) { return select(kTools, name).settles(); }
  EditorScript& settles();  // What was posted has come.

  // ---- As in the base, but that the steps of this class can follow.
  EditorScript& keys(std::string_view keys) { return then(DialogScript::keys(keys)); }
  EditorScript& expect(std::function<bool(CDialog&)> f) { return then(DialogScript::expect(std::move(f))); }
  EditorScript& step(std::string what, std::function<bool(CDialog&)> f) {
    return then(DialogScript::step(std::move(what), std::move(f)));
  }
  EditorScript& select(uint16_t control, std::string row) {
    return then(DialogScript::select(control, std::move(row)));
  }
  EditorScript& setText(uint16_t control, std::string text) {
    return then(DialogScript::setText(control, std::move(text)));
  }
  EditorScript& doubleClick(uint16_t control, std::string row) {
    return then(DialogScript::doubleClick(control, std::move(row))).settles();
  }
  EditorScript& expand(uint16_t tree, std::string row) {
    return then(DialogScript::expand(tree, std::move(row)));
  }

 private:
  EditorScript& then(DialogScript&) { return *this; }
};

}  // namespace vr
