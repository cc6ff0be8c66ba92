// Makes a subreport of a report file.
//
//   UnplacedSubreport opened(container);
//   if (auto e = importSubreport(container, path, opened)) return e;
//   ... submit an InsertSubreportCommand for opened.get()
#pragma once
#include <memory>
#include <optional>
#include <string>

#include "framework/base/date.h"
#include "framework/base/error.h"

namespace vr {

class CWnd;
class RDReportDocument;

// A subreport that is yet to be placed. If no object has come to show it by the end, it is dropped, and the
// report around it is as unchanged as it was.
class UnplacedSubreport {
 public:
  explicit UnplacedSubreport(RDReportDocument& container);
  UnplacedSubreport(const UnplacedSubreport&) = delete;
  ~UnplacedSubreport() { Set(nullptr); }

  // Null: there is none, or it has gone with the object that showed it.
  RDReportDocument* get() const;
  void Set(RDReportDocument*);            // in place of the present one
  void Release() { subreport_.reset(); }  // Somebody else has it now.

 private:
  RDReportDocument& container_;
  bool wasModified_;
  DateTime modificationDate_;
  std::optional<uint32_t> subreport_;  // its number
};

// The subreport gets the given name, or else that of the report, its title or the file's name. If another one
// has it, a number follows: "Orders - 01". After a failure there is no subreport. The user is told when the
// report had subreports itself, which a subreport cannot have.
ErrorCode importSubreport(RDReportDocument& container, const std::string& path, UnplacedSubreport&,
                          std::string name = {});

// Asks for a report file that becomes a subreport, named after the file. Null: the user has cancelled.
std::unique_ptr<UnplacedSubreport> askForSubreportFile(CWnd* parent, RDReportDocument& container);

}  // namespace vr
