// Which values of the main report feed the parameters of a subreport.
#pragma once
#include <optional>

#include "report/commands/command_steps.h"
#include "report/commands/report_command.h"
#include "report/commands/snapshot.h"

namespace vr {

class RDFieldManager;
class RDSubreportObject;

// How a parameter is called that a link makes for a field: "Pm-Orders.Id".
std::string NameOfLinkParameter(std::string field);
// That name if it is free, or else the same with a number.
std::string FreeNameOfLinkParameter(const RDFieldManager&, const std::string& wished);

struct SubreportLinkRequest {
  std::string parameter;                             // a parameter of the subreport, by its name
  const RDFieldDefinition* mainField = nullptr;      // Without one, the link is removed.
  const RDFieldDefinition* comparedField = nullptr;  // the field of the subreport, if there is one
};

class ChangeSubreportLinkCommand : public ObjectCommand {
 public:
  // The steps are done first, and undone last, as parts of this command: they may make the parameter.
  ChangeSubreportLinkCommand(RDReportDocument&, const RDSubreportObject&, const SubreportLinkRequest&,
                             std::vector<std::unique_ptr<QMCommand>> steps = {});

  ErrorCode Check() override;
  bool CanUndo() const override { return steps_.canUndo(); }
  ErrorCode Do() override;
  ErrorCode Undo() override;
  ErrorCode Redo() override;

 private:
  struct Link {
    uint16_t parameter = 0;  // its sequence number
    Snapshot mainField;
    std::optional<Snapshot> comparedField;
  };
  using Links = std::optional<std::vector<Link>>;  // nothing: the subreport has no list of links

  ErrorCode keepLinks(const RDSubreportObject&, Links&) const;
  ErrorCode setLinks(RDSubreportObject&, const Links&);
  ErrorCode change(RDSubreportObject&);

  std::string parameter_;
  std::optional<Link> wanted_;
  CommandSteps steps_;
  Links before_, after_;
};

class RemoveSubreportLinkCommand : public ChangeSubreportLinkCommand {
 public:
  RemoveSubreportLinkCommand(RDReportDocument& report, const RDSubreportObject& object, std::string parameter)
      : ChangeSubreportLinkCommand(report, object, {std::move(parameter)}) {}
};

}  // namespace vr
