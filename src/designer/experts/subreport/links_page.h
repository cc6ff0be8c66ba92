// The dialog "Subreport Links", and the same as a tab of Insert Subreport: which fields of a report feed its
// subreports.
#pragma once
#include "designer/dragging/drag_drop_tree.h"
#include "designer/experts/subreport/link_items.h"
#include "designer/fields/field_combo_box.h"
#include "designer/fields/field_tree_filler.h"
#include "dialogs/subreport-links.h"
#include "framework/dialogs/dialog.h"

namespace vr {

// The subreports whose links are edited, and the links of them all. Neither knows of a window.
struct EditedSubreportLinks {
  std::vector<RDReportDocument*> subreports;
  LinkItems items;
};

// Takes fields that are dragged onto it, and leaves them to its dialog.
class VLinkListBox : public QMExtentListBox {
 protected:
  intptr_t OnMessage(const Msg&) override;
};

class VSubreportLinksPage : public QMDialog {
 public:
  enum Template : uint16_t {
    kDialog = subreportLinksDialog::kTemplate,
    kTab = subreportLinksPage::kTemplate
  };

  // `first` is the subreport that is shown first. The links change at once: a dialog gives it a copy.
  VSubreportLinksPage(Template, CWnd* parent, RDReportDefinition& container, EditedSubreportLinks&,
                      const RDReportDocument* first = nullptr);

 private:
  using enum subreportLinksDialog::Id;

  bool OnInitDialog() override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  RDReportDocument& subreport() const;  // the one that is shown
  VLinkListItem* selectedLink() const;
  VFieldListItem* selectedField() const;  // Null for a heading or a table.

  void showSubreport();
  void showLink();
  void listParameters(const VLinkListItem&);
  void listSubreportFields(const VLinkListItem&);
  // Selects the field by which the subreport selects. A link without one shows the field that would be
  // chosen; a link to a user's own parameter, which selects nothing, shows the first of the list.
  void showSubreportField(const VLinkListItem&);
  VFieldListItem* proposedField(const VLinkListItem&) const;
  void addLink(VFieldListItem*);
  void addDropped(const QMPtrArray<VFieldListItem>&);  // The first of them is selected.
  void addSelectedField();
  void removeLink();
  void chooseParameter();
  void chooseSubreportField();
  void selectData(bool);

  RDReportDefinition& container_;
  EditedSubreportLinks& edited_;
  int firstShown_ = 0;

  VFieldTreeFiller filler_{FieldListing::All, {.parameters = true}};
  VDragDropTree fields_{filler_};
  VLinkListBox links_;
  FieldItems newParameter_, parameters_, subreportFields_;
  FieldComboBox parameter_{this, kParameter}, subreportField_{this, kSubreportField};
};

// Shows the links of all subreports, those of `first` first. The command makes the changes; null: there are
// none, or the user has cancelled.
std::unique_ptr<QMCommand> RunSubreportLinksDialog(CWnd* parent, RDReportDefinition& container,
                                                   const RDSubreportObject* first = nullptr);

}  // namespace vr
