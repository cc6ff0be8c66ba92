// Random edits of a report, undone and redone. Undo must give back the report as it was stored, byte for
// byte.
//
// To have a new command tested, add a row for it: how to make a random one.
#pragma once
#include <span>

#include "framework/document/history.h"
#include "support/edits/edited_report.h"

namespace vr {

struct EditRow {
  const char* name;
  // Answers null if the report offers nothing to it. Arguments may be invalid.
  std::unique_ptr<QMCommand> (*make)(EditedReport&, Choices&);
};
std::span<const EditRow> placingEdits();
std::span<const EditRow> sectionEdits();
std::span<const EditRow> fieldEdits();
std::span<const EditRow> formatEdits();
std::span<const EditRow> groupEdits();
std::span<const EditRow> crossTabEdits();
std::span<const EditRow> olapEdits();
std::span<const EditRow> textEdits();
std::span<const EditRow> chartEdits();
std::span<const EditRow> programEdits();  // They make no commands.
std::vector<EditRow> allEdits();

struct EditStep {
  uint32_t action;  // Which edit, or Undo or Redo; any number will do.
  uint32_t seed;
};
std::vector<EditStep> randomSteps(uint32_t seed, size_t count);

// Answers what went wrong, or an empty text.
std::string runEdits(EditedKind, std::span<const EditStep>);
// Leaves out all steps without which it still goes wrong, and tells what the others do.
std::string explainFailure(EditedKind, std::vector<EditStep>);

}  // namespace vr
