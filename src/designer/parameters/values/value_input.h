// Where a dialog asks for a value. It is a field, and for dates and times two pickers in its place:
//
//   ValueInput from_{*this, {.field = kFrom, .date = kFromDate, .time = kFromTime}};
//
//   from_.SetType(FieldType::Date, limits);  // once the dialog is open
//   from_.SetText("2001/03/15");
//   from_.Show(true);                        // from UpdateControls
#pragma once
#include "platform/window/date_time.h"
#include "report/fields/parameter_field.h"

namespace vr {

class CDialog;

class ValueInput {
 public:
  struct Controls {
    uint16_t field;       // a typed value's edit or combo box, or a plain edit
    uint16_t date, time;  // A time alone is picked where a date would be.
  };
  ValueInput(CDialog& owner, Controls ids) : owner_(owner), ids_(ids) {}

  // Dates and times, unless the user's years are counted by emperors.
  static bool MayPick(FieldType);

  // The limits are what can be picked; a typed text is not checked. The pickers keep what they show.
  void SetType(FieldType, const ParameterLimits& = {});
  // While it is off, everything is typed. The value follows from the field to the pickers and back.
  void SetPicking(bool);
  bool IsPicking() const;
  void Show(bool shown, bool enabled = true);
  void SetFocus();

  std::string GetText() const;     // What is picked has the form of ParameterValueText.
  void SetText(std::string_view);  // The pickers follow if it is a value that they allow.

 private:
  CWnd& field() const;
  CDateTimeCtrl& picker(uint16_t id) const;
  void showPicked(std::string_view text);

  CDialog& owner_;
  const Controls ids_;
  FieldType type_ = FieldType::String;
  bool picking_ = true;
};

}  // namespace vr
