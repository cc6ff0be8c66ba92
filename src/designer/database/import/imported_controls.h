// Makes report objects of a DataReport's controls.
#pragma once
#include "designer/database/environment/environment_file.h"
#include "designer/database/import/import_log.h"
#include "model/enums.h"

namespace vr {

class RDFieldDefinition;
class RDGroupAreaPair;
class RDReportDefinition;
class RDReportObject;
class RDSection;

// The place in a report where imported controls go.
struct DataReportPlace {
  RDSection& section;
  std::string name;  // of the DataReport's section
  bool isDetail = false;
  RDGroupAreaPair* group = nullptr;  // in a group's header or footer
};

class DataReportControls {
 public:
  DataReportControls(RDReportDefinition&, const DataEnvironmentRecord&, const std::string& formPath,
                     DsrImportLog&);

  // The group has one part for each record of the member.
  void NoteGroup(const std::string& member, RDGroupAreaPair&);
  // Adds an object for the control. One that cannot be made stands in the log.
  void Import(const DsrBlock& control, int32_t type, const DataReportPlace&);

 private:
  struct Control;
  using Made = std::unique_ptr<RDReportObject>;
  struct Kind {
    int32_t type;
    Made (DataReportControls::*make)(Control&);
  };
  static const Kind kKinds[];

  Made makeLabel(Control&);
  Made makeTextBox(Control&);
  Made makeLine(Control&);
  Made makeShape(Control&);
  Made makeImage(Control&);
  Made makeFunction(Control&);
  RDFieldDefinition* makeTotal(const Control&, VRSummaryType);
  RDFieldDefinition* makeTotalAbove(const Control&, VRSummaryType, RDFieldDefinition&, RDGroupAreaPair&);
  Made makePicture(const Control&);
  Made makeField(const Control&, RDFieldDefinition&);
  void place(Made, const Control&);

  RDReportDefinition& report_;
  const DataEnvironmentRecord& environment_;
  const std::string& formPath_;
  DsrImportLog& log_;
  std::map<std::string, RDGroupAreaPair*> groups_;  // by the member
};

}  // namespace vr
