// "Fields": the page of the report experts on which the user chooses what the report shows, in its order.
//
// For a database it offers the tree of columns and formulas. For a cube it offers members: each chosen
// dimension has a list of them, and the field of the values always stays behind all others. Where a report
// reads both, the user switches between the two.
#pragma once
#include "designer/dragging/drag_manager.h"
#include "designer/experts/expert_pages.h"
#include "designer/fields/field_tree_filler.h"
#include "designer/fields/tree_ids.h"
#include "designer/olap/members/chosen_field.h"
#include "designer/olap/members/cube_offer.h"
#include "dialogs/report-fields.h"
#include "framework/controls/balloon_help.h"

namespace vr {

// The members that are chosen of the selected dimension. The page hears DM_RIGHT_CLICK.
class VMemberListBox : public CListBox {
 protected:
  intptr_t OnMessage(const Msg&) override;
};

class VFieldMemberPage : public VWizardPageDialog, private VSimpleTreeOwner {
 public:
  VFieldMemberPage(CWnd* expert, ReportExpertInfo&);

 protected:
  using enum expertFieldsPage::Id;
  static constexpr uint16_t kTree = kFieldTreeId;

  // ---- What an expert with other settings does in its own way
  virtual void LoadFields();
  virtual void SaveFields();
  virtual void AddMeasuresEntry();
  virtual bool IsCrossTabPage() const { return false; }

  // ---- The chosen fields
  int countChosen() const { return chosen_.GetSize(); }
  OLAPReportFieldItem& chosen(int row) const { return static_cast<OLAPReportFieldItem&>(*chosen_[row]); }
  OLAPReportFieldItem* selectedField() const;  // null: none is selected
  OLAPReportFieldItem& insert(std::unique_ptr<OLAPReportFieldItem>, int place);
  void select(int row);

  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  ReportExpertInfo& settings_;

 private:
  // ---- What is offered
  ErrorCode FillRoot(VSimpleTree&) override { return 0; }
  ErrorCode FillChildren(VSimpleTree&, HTREEITEM) override;
  void openCube();
  void showOffer();
  void chooseView();
  void expandSelected();
  VFieldListItem* offered() const { return fieldItemOf(tree_, tree_.GetSelectedItem()); }
  QMPtrArray<VFieldListItem> selectedOffers() const;
  void updateOffer();

  // ---- The chosen fields
  int findRow(const RDFieldDefinition&) const;  // -1: it is not chosen
  int countMovable() const;
  void add(VFieldListItem&, int place);
  void addDropped(const QMPtrArray<VFieldListItem>&);
  void addSelected();
  void addAll();
  void removeSelected();
  void removeAll();
  void move(int by);
  void updateChosen();

  // ---- Their members
  bool listsMembers() const { return view_ < CubeOffer::Variables; }
  OlapMember* selectedMember() const;  // null: none is selected
  void listMembers(int selected);
  void addMember(OLAPMemberItem&, int place);
  void changeMember(Point onScreen);
  void relate(uint16_t relation);
  void chooseAliasTable();

  // ---- Formulas
  RDFormulaFieldDefinition* selectedFormula() const;
  void makeFormula();
  void editFormula();
  void deleteFormula();
  void generateFormulas();
  void showFormulas();

  // ---- Balloon help
  std::string descriptionOf(VFieldListItem&) const;
  void showDescription(const CWnd& under);

  RDFieldManager& fields_;
  VFieldTreeFiller columns_{FieldListing::All, {.memoAndBinary = true, .cubeFields = true}};
  CubeOffer cube_{fields_};
  // Whether the tree offers the cube, not the columns; and whether the page works: one whose cube cannot be
  // opened stays empty and saves nothing.
  bool offersCube_, isReady_ = false;
  CubeOffer::View view_ = CubeOffer::Members;
  DragManagerTree tree_{*this};
  FieldItems chosen_;
  DragManagerListBox list_{this, kChosen, chosen_, {.allowsReorder = true}};
  VMemberListBox members_;
  std::unique_ptr<BalloonHelpWnd> balloon_;
};

}  // namespace vr
