// Places new objects. The outline of an object follows the mouse until a click places it; lines and boxes are
// drawn by a drag. Escape ends it without a change. Some ask for a file or measure first, and may fail: call
// them through DesignHost::run.
#pragma once
#include <functional>
#include <optional>

#include "client/FieldDefinition.h"
#include "model/enums.h"
#include "platform/ole/ole.h"

class Surface;

struct DraggedField {
  vr::client::FieldDefinition field;  // empty for a special one
  std::optional<vr::VRSpecialVarType> special;
};
void insertField(Surface&, const DraggedField&);          // If a text is edited, it goes there at once.
void insertUnboundField(Surface&, vr::VRFieldValueType);  // a new formula, whose text a program sets later
void insertText(Surface&);
void insertPicture(Surface&);
void insertOleObject(Surface&);
void insertCrossTab(Surface&);
void insertSubreport(Surface&, const vr::client::Object& components);  // a DesignHost::project
void insertHyperlink(Surface&);  // a subreport on demand: pages show its name, and a click opens it
void insertLine(Surface&);
void insertBox(Surface&);

// Lets fields be dropped on a surface, from its creation on.
class FieldDrops : public vr::DropTarget {
 public:
  // `fieldIn` tells which field the data hold, if any.
  FieldDrops(Surface&, std::function<std::optional<DraggedField>(const vr::DataObject&)> fieldIn);
  ~FieldDrops() override;
  FieldDrops(const FieldDrops&) = delete;

  vr::DropEffect OnDragEnter(const vr::DataObject&, uint32_t keys, vr::Point pixel) override;
  vr::DropEffect OnDragOver(const vr::DataObject&, uint32_t keys, vr::Point pixel) override;
  void OnDragLeave() override;
  bool OnDrop(const vr::DataObject&, vr::DropEffect, vr::Point pixel) override;

 private:
  bool isOverText(vr::Point pixel) const;  // that is edited

  Surface& surface_;
  std::optional<DraggedField> field_;  // while one is dragged over the surface
  const std::function<std::optional<DraggedField>(const vr::DataObject&)> fieldIn_;
};
