// What the report model asks of cubes and their fields.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "framework/base/error.h"
#include "framework/base/object.h"
#include "framework/base/ref.h"
#include "report/needs/olap_member_api.h"

namespace vr {

enum class FieldKind : int16_t;
class RDFieldDefinition;
class RDFieldManager;
class RDOlapCubeInfo;
class RDReportDefinition;
class RDReportDocument;

// The selection of a grid or a cube: two lists of members for each dimension. `first` has the members with
// lower codes (olap_member_api.h), `second` the others.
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

// The cubes of a report (olap/cubes/cube_info.h), each once. Fields and grids keep a Ref to those that they
// show.
//
//   record 104   count
//   records 106  the cubes
//   record 105   the end
class RDOLAPCubeManager : public QMObject {
 public:
  RDOLAPCubeManager();
  explicit RDOLAPCubeManager(RDReportDefinition&);
  ~RDOLAPCubeManager() override;

  std::vector<OlapCube*> GetCubes() const;
  const std::vector<Ref<RDOlapCubeInfo>>& GetCubeInfos() const { return cubes_; }
  // The cube that is described like this one; null when there is none.
  RDOlapCubeInfo* FindCube(const RDOlapCubeInfo&) const;
  // Finds the cube, or adds a copy of it. A cube that is not open takes over what the given one has opened.
  RDOlapCubeInfo& AddCube(const RDOlapCubeInfo&);
  ErrorCode CopyCubeInfo(QMArchive&, OlapCube*&);  // Finds or adds what the clipboard describes.
  void RemoveUnused();                             // Drops those that nobody else keeps.

  ErrorCode SaveTSLV(QMTSLVStream&) override;  // without the unused ones, which it drops
  ErrorCode ReadTSLV(QMTSLVStream&);
  ErrorCode LoadFromArchive(QMArchive&);       // Reads it as an archived object.
  ErrorCode SerializeEx(QMArchive&) override;  // what such an object holds; it can only be read

 private:
  RDOlapCubeInfo& enter(Ref<RDOlapCubeInfo>);

  const RDReportDefinition* report_ = nullptr;
  std::vector<Ref<RDOlapCubeInfo>> cubes_;
};

// The values of a report's OLAP grids (olap/values/grid_store.h), which are saved with its data.
class OlapGridValues : public QMObject {
 public:
  virtual ErrorCode LoadTSLV(QMTSLVStream&) = 0;
  virtual ErrorCode LoadArchive(QMArchive&) = 0;  // reads the older form
  virtual void Reset() = 0;                       // forgets all
  virtual ErrorCode OpenCubes() = 0;              // those of all grids
};
std::unique_ptr<OlapGridValues> createOlapGridStore(RDReportDocument&);

ErrorCode createOlapDimensionField(RDFieldManager&, OlapCube*, std::string_view name,
                                   std::unique_ptr<RDFieldDefinition>&);
ErrorCode createOlapGenerationField(RDFieldManager&, RDFieldDefinition& dimension, uint16_t level,
                                    std::unique_ptr<RDFieldDefinition>&);
ErrorCode createOlapGridSummaryField(RDFieldManager&, std::unique_ptr<RDFieldDefinition>&);
// The variables of its server, with their values.
ErrorCode fetchCubeVariables(OlapCube&, std::vector<std::pair<std::string, std::string>>&);
// Makes an empty field of one of these three kinds, to be filled by reading.
std::unique_ptr<RDFieldDefinition> makeOlapField(FieldKind, RDFieldManager&);

}  // namespace vr
