// A tree of the dialog "Map Fields". It lists fields below their table, and only fields can be selected:
//
//   Report Fields:
//     people
//       NAME
#pragma once
#include <optional>

#include "designer/fields/field_tree_filler.h"
#include "framework/controls/tree_control.h"

namespace vr {

// Sent from a tree to its dialog when the user has scrolled it, and from there to the tree beside it, which
// scrolls likewise. wParam is the id of the first tree, lParam the wParam of its WM_VSCROLL.
inline constexpr uint32_t VM_TREE_SCROLLED = 0xA19;

class VMapFieldsTree : public QMTreeCtrl {
 public:
  explicit VMapFieldsTree(uint16_t id) : id_(id) {}
  // The tree takes the room of the dialog's control `place`.
  void Create(CDialog& owner, uint16_t place);

  void ShowHeadings(const std::string& database, FieldPicture, const std::string& table);
  // Fields are numbered by their owner.
  HTREEITEM ShowField(size_t number, const std::string& name);
  void RemoveFields();
  void RemoveSelectedField();
  void SortFields() { SortChildren(table_); }
  void Open();

  HTREEITEM GetFirstField() const { return GetChildItem(table_); }
  HTREEITEM FindField(size_t number) const;
  std::optional<size_t> GetSelectedField() const;
  // The owner does not hear of this.
  void SelectQuietly(HTREEITEM);

 protected:
  bool OnSelChanging(HTREEITEM from, HTREEITEM to) override;
  intptr_t OnMessage(const Msg&) override;

 private:
  const uint16_t id_;
  HTREEITEM table_ = 0;
};

}  // namespace vr
