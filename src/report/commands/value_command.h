// A command that replaces one value of the report. A derived class says how the value is read and written:
//
//   class RenameCommand : public ValueCommand<std::string, ObjectCommand> {
//     RenameCommand(RDReportDocument& report, RDReportObject& object, std::string name)
//         : ValueCommand(std::move(name), report, kNoName, object) {}
//     ErrorCode get(std::string&) const override;
//     ErrorCode set(const std::string&) override;
//   };
//
// A value must hold no use of a field. One that would, such as a format with formulas, is kept as a Snapshot.
#pragma once
#include <utility>

#include "report/commands/command_steps.h"
#include "report/commands/report_command.h"

namespace vr {

template <class T, class Base = ReportCommand>
class ValueCommand : public Base {
 public:
  bool CanUndo() const override { return true; }
  // The old value is read here and not in Check, since in a group an earlier command may still change it.
  ErrorCode Do() override {
    if (auto e = get(oldValue_)) return e;
    const ErrorCode failure = guarded([&] { return set(newValue_); });
    return failure ? recoverFrom(failure, this->document, [&] { return set(oldValue_); }) : 0;
  }
  ErrorCode Undo() override { return set(oldValue_); }
  // Whether the report has another value now. False: there is nothing to do, nor to undo.
  bool ChangesValue() const {
    T present = newValue_;
    return get(present) || !(present == newValue_);
  }

 protected:
  // The arguments behind the value are those of the base's constructor.
  template <class... Arguments>
  explicit ValueCommand(T value, Arguments&&... arguments)
      : Base(std::forward<Arguments>(arguments)...), oldValue_(value), newValue_(std::move(value)) {}

  virtual ErrorCode get(T&) const = 0;  // Replaces all of its argument by the report's value.
  // Changes the report and sends the notices. If it fails for the new value, it is called with the old one.
  virtual ErrorCode set(const T&) = 0;
  const T& newValue() const { return newValue_; }

 private:
  T oldValue_, newValue_;
};

}  // namespace vr
