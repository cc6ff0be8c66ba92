// Replaces the options of a section, or those of its area.
#pragma once
#include "report/commands/sections/section_command.h"
#include "report/commands/snapshot.h"

namespace vr {

class RDSectionOptions;

// What a snapshot keeps of a section's or an area's options, beyond what RDSectionOptions::Assign copies:
// whether objects are placed freely.
ErrorCode keepOptions(RDReportDefinition&, const RDSectionOptions&, Snapshot&);
ErrorCode restoreOptions(RDReportDefinition&, const Snapshot&, RDSectionOptions&);

class SectionOptionsCommand : public SectionCommand {
 public:
  enum class Level { Area, Section };
  SectionOptionsCommand(RDReportDocument&, const RDSection&, const RDSectionOptions&, Level);

  bool CanUndo() const override { return true; }
  ErrorCode Check() override { return notKept_; }
  // Where placement is free no longer, the objects first get guidelines.
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  RDSectionOptions& options(RDSection&) const;
  ErrorCode replace(RDSection&, const Snapshot&);

  Level level_;
  bool placesFreely_;
  Snapshot old_, new_;
  ErrorCode notKept_;  // why the constructor could not keep the new options; 0 if it could
  CommandSteps snap_;
};

}  // namespace vr
