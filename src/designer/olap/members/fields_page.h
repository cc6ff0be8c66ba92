// "Fields": the page of the report expert on which the user chooses what the report shows, and in which order.
//
// For a database it offers the tree of columns and formulas. For a cube it offers members: each chosen
// dimension has a list of them, and behind all dimensions stands the field of the values, which always stays.
// Where the report reads both, the user switches between the two.
#pragma once
#include "designer/dragging/drag_manager.h"
#include "designer/experts/expert_pages.h"
#include "designer/fields/field_tree_filler.h"
#include "designer/olap/members/chosen_field.h"
#include "framework/controls/balloon_help.h"

namespace vr {

class VFieldMemberPage : public VWizardPageDialog, private VSimpleTreeOwner {
 public:
  VFieldMemberPage(CWnd* expert, ReportExpertInfo&);

 protected:
  // clang-format off
  enum : uint16_t {
    kPage = 16577, kTree = 16407, kAvailable = 17124, kAllAvailable = 50001, kAllChosen,
    kAdd = 17127, kAddAll, kRemove, kRemoveAll, kAddColumn = 17170,
    kOfDatabase = 17155, kOfCube, kChosen = 17125, kUp = 17158, kDown = 17160,
    kMembers = 17183, kMembersLabel = 17162, kExpand = 16691, kBrowse = 16690, kFind = 16692,
    kFormula = 45084, kDeleteFormula = 17216, kEditFormula = 17215, kAutogenerate = 17217, kNewFormula,
    kHeadingLabel = 17199, kHeading = 17153, kView = 17289, kUseAlias = 45316, kAliasTable
  };
  // clang-format on

  // ---- What an expert with other settings does in its own way
  virtual void LoadFields();
  virtual void SaveFields();

  // ---- The chosen fields
  const FieldItems& chosen() const { return chosen_; }
  OLAPReportFieldItem* selectedField() const;  // null: none is selected
  OLAPReportFieldItem& insert(std::unique_ptr<OLAPReportFieldItem>, int place);
  void select(int row);

  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  ReportExpertInfo& settings_;

 private:
  // ---- The tree
  ErrorCode FillRoot(VSimpleTree&) override;
  ErrorCode FillChildren(VSimpleTree&, HTREEITEM) override;
  VFieldListItem* offered() const { return fieldItemOf(tree_, tree_.GetSelectedItem()); }
  QMPtrArray<VFieldListItem> selectedOffers() const;

  // ---- What the user does
  void add(VFieldListItem&);
  void addSelected();
  void addAll();
  void remove();
  void removeAll();
  void move(int by);
  void editFormula();
  void showFormulas();

  // ---- Balloon help
  std::string descriptionOf(VFieldListItem&) const;
  void showDescription(const CWnd& under);

  RDFieldManager& fields_;
  VFieldTreeFiller columns_{FieldListing::All, {.memoAndBinary = true, .cubeFields = true}};
  DragManagerTree tree_{*this};
  FieldItems chosen_;
  DragManagerListBox list_{this, kChosen, chosen_, {.allowsReorder = true}};
  std::unique_ptr<BalloonHelpWnd> balloon_;
};

}  // namespace vr
