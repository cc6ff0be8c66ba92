// The groups of a specified order in a dialog: the list of their names, and a combo box that offers the
// values of the grouped field. The dialog calls an operation for each thing that the user does, and takes the
// groups over.
#pragma once
#include "designer/common/field_browse_list.h"
#include "report/objects/group_options.h"

namespace vr {

class RDReportDefinition;

class NamedGroupControls {
 public:
  NamedGroupControls(CWnd* dialog, uint16_t valueId, uint16_t listId)
      : dialog_(*dialog), value_(dialog, valueId), listId_(listId) {}
  void Setup() { value_.Setup(); }

  void Show(const RDGroupOptions&, int selected);
  const RDValueRangeList& GetGroups() const { return groups_; }
  int GetSelected() const { return list().GetCurSel(); }
  int GetCount() const { return int(groups_.ranges.size()); }

  void AddChosenValue();
  void AddTypedValue();
  void AddValue() { value_.GetCurSel() < 0 ? AddTypedValue() : AddChosenValue(); }
  bool IsTyping() const;  // a value that is not added yet
  // The value that the box still shows, when the user goes on. Answers false if there is none, or it was
  // added.
  bool AddRemainingValue();
  void DefineNew(RDReportDefinition&);
  void EditSelected(RDReportDefinition&);
  void DeleteSelected();
  void MoveSelectedTo(int place);

 private:
  CListBox& list() const { return dynamic_cast<CListBox&>(*dialog_.GetDlgItem(listId_)); }
  void listGroups(int selected);
  void addValue(std::string_view literal, const std::string& name);

  CWnd& dialog_;
  VFieldBrowseDragListBox value_;
  const uint16_t listId_;
  RDFieldDefinition* field_ = nullptr;  // The options that are shown hold it.
  RDValueRangeList groups_;
  std::string taken_;  // the text that was added last, which the box may still show
};

}  // namespace vr
