// What a report reads of its cubes: which members, in whose words, and how many of the best and the worst.
#pragma once
#include <array>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "report/commands/report_command.h"
#include "report/needs/olap.h"

namespace vr {

// Changes these choices, and can be undone. The saved data are discarded each time, since they are of other
// members.
class ChangeMembersCommand : public ReportCommand {
 public:
  // `change` is made by Do. After a failure of it all is as it was.
  ChangeMembersCommand(RDReportDocument&, std::function<ErrorCode()> change);
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override { return choose(before_); }
  ErrorCode Redo() override { return choose(now_); }

 private:
  struct Choices {
    struct Column {
      std::string aliasTable;
      std::array<uint16_t, 4> counts;  // DBFieldRecord::leadingWords, which count the best and the worst
    };
    std::map<std::string, std::vector<OlapMember>> members;  // by the names of the dimensions
    std::vector<std::vector<Column>> tables;                 // of all, in their order
  };
  Choices present() const;
  void restore(const Choices&);
  ErrorCode choose(const Choices&);

  std::function<ErrorCode()> change_;
  Choices before_, now_;
};

}  // namespace vr
