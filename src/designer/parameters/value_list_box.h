// A list of a parameter's values. No text is in it twice.
#pragma once
#include "framework/dialogs/control_object.h"
#include "platform/window/controls.h"
#include "report/fields/pick_list_order.h"

namespace vr {

class ValueListBox : public ControlObject<CListBox> {
 public:
  // With a width of its first column, in dialog units, it shows the descriptions too.
  ValueListBox(CWnd* owner, uint16_t id, FieldType type, int columnWidth = 0)
      : ControlObject(owner, id), type_(type), columnWidth_(columnWidth) {}

  const std::vector<ParameterDefault>& GetValues() const { return values_; }
  void Fill(std::vector<ParameterDefault>);
  int Find(std::string_view text) const;  // by ParameterValueText; -1: it is not there

  void AddMissing(const std::vector<ParameterDefault>&);  // leaves those that are there
  ParameterDefault Take(int row);                         // The row after it is selected, or else the last.
  void Describe(int row, std::string description);
  void Move(int row, int by);

 protected:
  void SetupWindow() override;

 private:
  std::string rowOf(const ParameterDefault&) const;
  void showAgain(int row);

  const FieldType type_;
  const int columnWidth_;
  std::vector<ParameterDefault> values_;
};

}  // namespace vr
