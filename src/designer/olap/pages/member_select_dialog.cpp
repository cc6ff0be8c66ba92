// The dialog behind chooseSlicedMembers: a list of the slices, and for each the choice of its member.
#include "designer/experts/chart/sliced_members.h"
#include "designer/olap/expert/dimension_dialog.h"
#include "designer/olap/pages/slice_entry.h"
#include "dialogs/olap-members.h"
#include "framework/dialogs/dialog.h"
#include "olap/grid/olap_grid_object.h"
#include "platform/window/controls.h"

namespace vr {
namespace {

class VOLAPMemberSelectDialog : public QMDialog {
 public:
  // The dialog changes only the entries. Of a dimension on the grid, the grid's members are offered.
  VOLAPMemberSelectDialog(CWnd* parent, std::vector<OLAPSliceEntry>& entries, const OlapGridChoice& grid)
      : QMDialog(kTemplate, parent), entries_(entries), grid_(grid) {}

 private:
  using enum selectMembersDialog::Id;

  void DoDataExchange(CDataExchange& x) override {
    // The list is only filled here. Choices go straight into the entries, so there is nothing to
    // collect on OK.
    if (x.save) return;
    for (const OLAPSliceEntry& entry : entries_) list().AddString(entry.GetLabel());
  }
  void UpdateControls() override { enable(kChoose, list().GetCurSel() >= 0); }
  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case command(kChoose):
      case command(kSlices, LBN_DBLCLK): chooseMember(); return 0;
    }
    return QMDialog::OnMessage(m);
  }

  void chooseMember() {
    const int row = list().GetCurSel();
    if (row < 0) return;
    // Row and entry share the same index, so the list must keep the order of the entries.
    OLAPSliceEntry& entry = entries_[size_t(row)];
    RDOlapDimensionFieldDefinition& dimension = entry.GetDimensionField();
    const RDOlapDimensionSelection* offered = FindDimension(grid_.dimensions, dimension.GetDimensionName());
    // A copy for the member dialog to change. If the user cancels there, the entry keeps its
    // member.
    std::string member = entry.GetMember();
    if (!askForMember(this, dimension, member, offered, grid_.options.useAliases)) return;
    entry.SetMember(std::move(member));
    // A list box cannot change the text of a row, so the row is replaced at the same place.
    // Deleting it loses the selection, which is then restored.
    list().DeleteString(row);
    list().InsertString(row, entry.GetLabel());
    list().SetCurSel(row);
  }

  CListBox& list() const { return control<CListBox>(kSlices); }

  std::vector<OLAPSliceEntry>& entries_;
  const OlapGridChoice& grid_;
};

}  // namespace

ErrorCode chooseSlicedMembers(CWnd* parent, const RDOlapGridObject& object,
                              RDOlapGridQualifyDimConditionList& slices) {
  const OlapGridChoice grid = ReadOlapGridChoices(object);
  // Slices without a dimension field get no entry, so rows count entries: if the second of three
  // slices has none, row 1 is the third slice.
  std::vector<OLAPSliceEntry> entries;
  for (const auto& slice : slices)
    if (slice->GetDimensionField()) entries.emplace_back(*slice, grid.options.useAliases);
  // The slices are changed by Apply alone, after OK. Cancelling leaves them as they were and also
  // returns 0, so the result does not tell the two apart.
  if (VOLAPMemberSelectDialog(parent, entries, grid).DoModal() != IDOK) return 0;
  for (const OLAPSliceEntry& entry : entries) entry.Apply();
  return 0;
}

}  // namespace vr
