// What the report model asks of cubes and their fields.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "framework/base/error.h"
#include "framework/base/object.h"
#include "report/needs/olap_member_api.h"

namespace vr {

class RDFieldDefinition;
class RDFieldManager;
class RDReportDefinition;

// The selection of a grid or a cube: two lists of members for each dimension.
class OlapSelection {
 public:
  virtual void Select(std::string_view dimension, std::vector<OlapMember> first,
                      std::vector<OlapMember> second) = 0;
  // Answers the first list, followed by the second.
  virtual std::vector<OlapMember> TakeSelection(std::string_view dimension) = 0;

 protected:
  ~OlapSelection() = default;
};

class OlapCube {
 public:
  virtual ErrorCode GetDimensionNames(std::vector<std::string>&) = 0;

 protected:
  ~OlapCube() = default;
};

// Fields of dimensions and generations derive from this too.
class OlapFieldPlace {
 public:
  virtual OlapCube* GetCube() const = 0;
  virtual RDFieldDefinition* GetDimensionField() const = 0;  // Answers null if this is a dimension itself.
  virtual uint16_t GetLevel() const = 0;

 protected:
  ~OlapFieldPlace() = default;
};

class RDOLAPCubeManager : public QMObject {
 public:
  explicit RDOLAPCubeManager(RDReportDefinition&);
  const std::vector<OlapCube*>& GetCubes() const { return cubes_; }
  ErrorCode CopyCubeInfo(QMArchive&, OlapCube*&);
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode ReadTSLV(QMTSLVStream&);
  ErrorCode LoadFromArchive(QMArchive&);  // Reads it as an archived object.

 private:
  std::vector<OlapCube*> cubes_;
};

ErrorCode createOlapDimensionField(RDFieldManager&, OlapCube*, std::string_view name,
                                   std::unique_ptr<RDFieldDefinition>&);
ErrorCode createOlapGenerationField(RDFieldManager&, RDFieldDefinition& dimension, uint16_t level,
                                    std::unique_ptr<RDFieldDefinition>&);
ErrorCode createOlapGridSummaryField(RDFieldManager&, std::unique_ptr<RDFieldDefinition>&);
// The variables of its server, with their values.
ErrorCode fetchCubeVariables(OlapCube&, std::vector<std::pair<std::string, std::string>>&);
// Reads a field of any of the three kinds.
ErrorCode loadOlapField(QMTSLVStream&, RDFieldManager&, std::unique_ptr<RDFieldDefinition>&);

}  // namespace vr
