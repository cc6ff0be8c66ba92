// The tree of fields beside the design. A drag places them, and so does a double click; the right button
// opens a menu with what can be done with a field. Those that the report uses are bold.
#pragma once
#include <functional>
#include <vector>

#include "designer/design_host.h"
#include "designer/fields/field_kinds.h"
#include "designer/surface/changes.h"
#include "platform/ole/ole.h"
#include "platform/window/tree.h"

class FieldTree : public vr::CTreeCtrl {
 public:
  explicit FieldTree(DesignHost& host) : host_(host) {}
  std::function<void(const DraggedField&)> onInsert;  // a double click

  void Show(const vr::client::Report&);
  void onChange(const Change&);             // of that report
  void ReadAgain() { isCurrent_ = false; }  // after a change that the report does not tell
  void Update();                            // after changes, once there is nothing else to do

  std::shared_ptr<vr::DataObject> selectedData() const;  // What a drag carries; null: the row is no field.
  std::optional<DraggedField> fieldOf(const vr::DataObject&) const;

 protected:
  bool OnChildNotify(const vr::Msg&, intptr_t& answer) override;
  intptr_t OnMessage(const vr::Msg&) override;

 private:
  struct Node {
    const FieldKind* kind;
    std::string path;  // its text behind those of the branches around it
    std::optional<ListedField> field;
    vr::HTREEITEM item = 0;
  };
  std::vector<Node> read() const;
  void fill(std::vector<Node>& nodes);
  const Node* selectedNode() const;
  void openMenu(vr::Point onScreen);
  void run(uint16_t command);

  DesignHost& host_;
  vr::client::Report report_;
  bool isCurrent_ = false;
  std::vector<Node> nodes_;  // in the order of the tree; an item's data is the index of its node
};
