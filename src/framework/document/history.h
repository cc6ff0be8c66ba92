// Changes to a report. Designer commands can be undone: the root document keeps them (QMDoc::SubmitCommand).
// A change data object tells views and clients what has changed; it lives on the stack of whoever made the
// change.
#pragma once
#include <string>

#include "framework/objects/com_object.h"

namespace vr {

class QMDoc;

class QMChangeData : public QMDualObject {
 public:
  QMChangeData() { Keep(); }  // A notice lives on the stack, so no release may delete it.
  uint16_t value = 0;         // its meaning belongs to the kind of change
};

inline constexpr int32_t kSubdocumentChanged = 3;  // the hint that comes with it
struct QMSubdocumentChange : QMChangeData {
  QMSubdocumentChange(int32_t hint, QMChangeData* data)
      : hint(hint), data(data), dataValue(data ? data->value : 0) {}
  int32_t hint;  // what the subdocument told its own views
  QMChangeData* data;
  uint16_t dataValue;  // that of `data`, or 0
};

class QMCommand : public QMObject {
 public:
  static constexpr int32_t kNoName = -1;
  explicit QMCommand(QMDoc& document, int32_t nameId = kNoName) : document(document), nameId(nameId) {}
  virtual ErrorCode Check() { return 0; }  // Answers an error if the command cannot be done.
  virtual bool CanUndo() const { return false; }
  // Whether the user is asked first, since a command that cannot be undone ends the history.
  virtual bool BlocksUndo() const { return !CanUndo(); }
  virtual std::string GetName() const;  // The name in the menu; "Command" without an id.
  virtual ErrorCode Do() = 0;
  virtual ErrorCode Undo();  // The base answers error::notImplemented.
  virtual ErrorCode Redo() { return Do(); }

  QMDoc& document;
  const int32_t nameId;
};

}  // namespace vr
