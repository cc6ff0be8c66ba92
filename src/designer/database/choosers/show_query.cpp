/*
 * Shows the SQL of a report's query and takes the user's edits back into his parts, or shows a
 * driver's own text without taking anything back. SQLQueryText joins the generated and user parts
 * into one text, and on OK applies the edited statement to them. EditSQLQuery answers the
 * resulting change only if the dialog ends with IDOK, and the DatabaseDialogs functions turn any
 * other end into error::userCancelled.
 */
#include "designer/database/choosers/show_query.h"

#include "database/access/database_dialogs.h"
#include "designer/controls/dialog_with_help.h"
#include "designer/controls/filtered_edits.h"
#include "dialogs/query-text.h"
#include "dialogs/sql-servers.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/controls/main_window.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

class VShowSQLQueryDialog : public DialogWithHelp {
 public:
  // Editing needs both the caller's permission and generated parts without a fullText; otherwise
  // the statement is only shown.
  VShowSQLQueryDialog(CWnd* parent, const SQLGeneratedParts& generated, SQLUserParts& user,
                      SQLQueryEditing editing)
      : DialogWithHelp(parent, kTemplate),
        user_(user),
        text_(generated, user, editing.orderBy),
        editable_(editing.allowed && generated.fullText.empty()) {}

  // Keeps its initial value when the user confirms a text that he has not edited.
  SQLQueryChange change;

 private:
  using enum showQueryDialog::Id;

  bool TransferData(bool save) override {
    if (!save) {
      query_.SetWindowText(text_.GetText());
      shown_ = query_.GetWindowText();
    } else if (editable_ && query_.GetWindowText() != shown_) {
      std::string refusal;
      // The text must pass as a single statement. If it does not, returning false refuses the
      // transfer before the user's parts are touched, and the user sees the reason.
      const auto statement = SQLOnlyStatementOf(query_.GetWindowText(), refusal);
      if (!statement) {
        QMMessageBox(this, refusal, GetWindowText(), MB_OK | MB_ICONEXCLAMATION);
        return false;
      }
      change = text_.ApplyText(*statement);
    }
    return true;
  }

  void UpdateControls() override {
    enable({kText, kReset, kCut, kCopy, kPaste}, editable_);
    // Reset is not in this list: in a text that cannot be edited it stays visible but disabled,
    // while the clipboard buttons disappear.
    show({kCut, kCopy, kPaste}, editable_);
  }

  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case command(kCut): query_.Cut(); return 0;
      case command(kCopy): query_.Copy(); return 0;
      case command(kPaste): query_.Paste(); return 0;
      case command(kReset): reset(); return 0;
    }
    return DialogWithHelp::OnMessage(m);
  }

  void reset() {
    // Must be read before the next statement, which puts every part except GROUP BY back to its
    // initial value.
    change.changed = user_.from.IsEdited() || user_.where.IsEdited() || user_.orderBy.IsEdited();
    user_ = {.groupBy = user_.groupBy};  // The dialog does not edit that clause.
    // With nothing to remove, the dialog ends as if cancelled, so EditSQLQuery reports no change.
    EndDialog(change.changed ? IDOK : IDCANCEL);
  }

  // The caller's own object. A reset writes to it at once, not after the dialog has closed.
  SQLUserParts& user_;
  SQLQueryText text_;
  const bool editable_;
  std::string shown_;  // the text as the control gives it back when nothing has changed
  VNoSelectAllEdit query_{this, kText};
};

// Shows a text that only its driver understands. Unless it is a SELECT, the dialog has a plainer caption.
class VDriverTextDialog : public QMDialog {
 public:
  VDriverTextDialog(CWnd* parent, const std::string& text) : QMDialog(kTemplate, parent), text_(text) {}

 private:
  using enum driverTextDialog::Id;

  bool OnInitDialog() override {
    // The word counts anywhere and in either case, so a text such as "with x as (select ...)"
    // keeps the caption of the template too.
    if (QMString::FindNoCase(text_, "SELECT") == kNotFound) SetWindowText(resourceText(textId::queryCaption));
    setText(kText, text_);
    return QMDialog::OnInitDialog();
  }
  intptr_t OnMessage(const Msg& m) override {
    if (m.key() != command(kCopy)) return QMDialog::OnMessage(m);
    control<CEdit>(kText).Copy();
    return 0;
  }

  // Not a copy: the text must outlive the dialog, as it does in ShowQueryText, where the dialog
  // lasts for one statement.
  const std::string& text_;
};

}  // namespace

std::optional<SQLQueryChange> EditSQLQuery(CWnd* parent, const SQLGeneratedParts& generated,
                                           SQLUserParts& user, SQLQueryEditing editing) {
  VShowSQLQueryDialog dialog(parent, generated, user, editing);
  if (dialog.DoModal() != IDOK) return {};
  return dialog.change;
}

ErrorCode DatabaseDialogs::ShowSQLQuery(const SQLGeneratedParts& generated, SQLUserParts& user) {
  return EditSQLQuery(GetMainWindow(), generated, user) ? ErrorCode{} : QMSetError(error::userCancelled);
}

ErrorCode DatabaseDialogs::ShowQueryText(const std::string& text) {
  return VDriverTextDialog(GetMainWindow(), text).DoModal() == IDOK ? ErrorCode{}
                                                                    : QMSetError(error::userCancelled);
}

}  // namespace vr
