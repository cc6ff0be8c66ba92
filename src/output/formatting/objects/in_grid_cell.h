// A field or a text in a heading or a cell of a grid. It lies in no section itself: its position counts from
// the piece of the grid that shows it. It never grows, for its row has the height of the design.
#pragma once
#include "output/formatting/objects/formatted_object.h"
#include "report/fields/formula_context.h"

namespace vr {

// A cell or a heading, as the conditional formulas of its objects see it.
class GridCellValues {
 public:
  virtual ErrorCode GetCellContext(std::vector<FLNamedValue>& rowsAndColumns) const = 0;

 protected:
  ~GridCellValues() = default;
};

// Whether formulas decide how the object looks. Most cells have none, and need no list of their groups.
bool mayAskForGroups(const RDReportObject&);

template <class Object>
class InGridCell : public Object {
 public:
  using Object::Object;

  void SetGrid(const PFFormattedObject* piece) { grid_ = piece; }
  void SetCell(const GridCellValues* cell) { cell_ = cell; }
  void SetCellOffset(Point offset) { offset_ = offset; }  // as SetPosition; nothing here calls it

  PFFormattedSection* GetSection() const override { return grid_ ? grid_->GetSection() : nullptr; }
  Point GetPosition() const override { return grid_ ? grid_->GetPosition() + offset_ : offset_; }
  void SetPosition(Point offset) override { offset_ = offset; }
  bool HasDrillDownPath() const override { return false; }
  // Here `offset_` is the position, but the object moves `position_`.
  void FitToContent(QMDrawContext& measuring) override {
    const Point before = this->position_;
    Object::FitToContent(measuring);
    offset_ = offset_ + (this->position_ - before);
  }

 protected:
  bool canGrow() const override { return false; }
  ErrorCode describeRecord(FormulaContext& context, std::vector<FLNamedValue>& values) const override {
    if (cell_ && mayAskForGroups(this->GetReportObject())) {
      if (auto e = cell_->GetCellContext(values)) return e;
      context.grid = &values;
    }
    return Object::describeRecord(context, values);
  }

 private:
  const PFFormattedObject* grid_ = nullptr;
  const GridCellValues* cell_ = nullptr;
  Point offset_;
};

}  // namespace vr
