/*
 * Leads from a connection to its cubes, and from a cube to its dimensions, slice specs and cell
 * values. The connection renews its database whenever cubes are listed or one is opened, while
 * objects given out before keep the database they were made with. A cube object holds only a name
 * and credentials at first; the cube itself is opened by the first call that needs it and then
 * kept. Cell values can be asked only with a slice spec that belongs to the same opened cube.
 */
#include "plugins/olap/x2molap/cubes.h"

#include "framework/base/text.h"
#include "plugins/olap/x2molap/cells.h"

namespace vr::molap {
namespace {

class DimensionsObject final : public Served<IOlapDimensions> {
 public:
  explicit DimensionsObject(std::shared_ptr<Cube> cube) : cube_(std::move(cube)) {}

  HRESULT GetCount(int16_t* out) override { return answer(int16_t(cube_->dimensions().size()), out); }
  HRESULT GetItem(int32_t index, IOlapDimension** out) override {
    // Counts from 0. The check comes before the conversion to uint32_t, which would turn a
    // negative index into a large one.
    if (index < 0 || size_t(index) >= cube_->dimensions().size()) return E_INVALIDARG;
    return guarded(iid, [&] { return giveDimension(cube_, uint32_t(index), out); });
  }

 private:
  std::shared_ptr<Cube> cube_;
};

// A cube, whose members are read when it is activated, or first asked for them.
class CubeObject final : public Served<IOlapCube, IOlapCubeLogOn, ODBECube2> {
 public:
  CubeObject(std::shared_ptr<const cube::Database> database, std::string name, cube::Credentials credentials)
      : database_(std::move(database)), name_(std::move(name)), credentials_(std::move(credentials)) {}

  // ---- IOlapCube
  HRESULT GetDimensions(IOlapDimensions** out) override {
    return guarded(IOlapCube::iid, [&] { return give<DimensionsObject>(out, cube()); });
  }
  HRESULT GetName(BSTR* out) override { return giveText(name_, out); }
  HRESULT GetDimension(const char16_t* name, IOlapDimension** out) override {
    // The caller's pointer is cleared before the search, so it is null when the name is not found.
    if (!out) return E_POINTER;
    *out = nullptr;
    return guarded(IOlapCube::iid, [&] {
      const cube::Dimension* dimension = cube()->findDimension(textOf(name));
      if (!dimension) return kOlapNoSuchDimension;
      return giveDimension(cube(), uint32_t(dimension - cube()->dimensions().data()), out);
    });
  }
  HRESULT Activate(int16_t isActive) override {
    return guarded(IOlapCube::iid, [&] {
      // Only opens. Deactivating does nothing, and a cube that is open stays so.
      if (isActive) cube();
      return S_OK;
    });
  }

  // ---- IOlapCubeLogOn
  HRESULT GetLogOnTexts(BSTR* library, BSTR* server, BSTR* user, BSTR* database, BSTR* password, BSTR* sixth,
                        BSTR* seventh) override {
    // The first is the logical name of x2solap, which shows the cube's dimensions as tables.
    const std::string texts[] = {
        "XQSOLAP.DLL", database_->definition().path, credentials_.user, name_, credentials_.password, "", ""};
    // The order must be that of the texts above, as the two are paired by position: the cube's
    // name, for example, goes out as the database.
    BSTR* const outs[] = {library, server, user, database, password, sixth, seventh};
    // All pointers are checked before the first text is allocated, so a refusal leaves no strings
    // that nobody would free.
    for (BSTR* out : outs)
      if (!out) return E_POINTER;
    for (size_t i = 0; i < std::size(outs); ++i) *outs[i] = SysAllocString(texts[i]);
    return S_OK;
  }

  // ---- ODBECube2
  HRESULT CreateNewSliceSpecObject(IOlapSliceSpec** out) override {
    return guarded(ODBECube2::iid, [&] { return give<SliceSpecObject>(out, cube()); });
  }
  HRESULT GetCellValues(IOlapSliceSpec* wanted, IOlapCellValues** out) override {
    const auto* ours = dynamic_cast<SliceSpecObject*>(wanted);
    // Compares with the member, not with cube(), so that a wrong spec does not open the cube. A
    // spec from this object has opened it already.
    if (!ours || ours->cube != cube_) return E_INVALIDARG;
    return guarded(ODBECube2::iid, [&] { return give<CellValuesObject>(out, cube_, ours->request); });
  }
  HRESULT CreateNewStringCollectionObject(IOlapStrings** out) override {
    return guarded(ODBECube2::iid, [&] { return give<StringsObject>(out); });
  }

 private:
  // Callers have to be inside guarded(), since opening may throw. In that case the member stays
  // null and the next call tries again.
  const std::shared_ptr<Cube>& cube() {
    if (!cube_) cube_ = database_->openCube(name_);
    return cube_;
  }

  std::shared_ptr<const cube::Database> database_;
  std::string name_;
  cube::Credentials credentials_;
  std::shared_ptr<Cube> cube_;
};

// Stays with one database, so indexes keep their meaning even after the connection has moved on to
// a newer definition.
class CubesObject final : public Served<IOlapCubes> {
 public:
  CubesObject(std::shared_ptr<const cube::Database> database, cube::Credentials credentials)
      : database_(std::move(database)), credentials_(std::move(credentials)) {}

  HRESULT GetCount(int16_t* out) override { return answer(int16_t(cubes().size()), out); }
  HRESULT GetItem(int32_t index, IUnknown** out) override {
    if (index < 0 || size_t(index) >= cubes().size()) return E_INVALIDARG;
    if (!out) return E_POINTER;
    *out = nullptr;
    return guarded(iid, [&] {
      // The caller wants an IUnknown, but the new object comes as an IOlapCube, so it passes
      // through a pointer of that type.
      IOlapCube* cube = nullptr;
      const HRESULT h = give<CubeObject>(&cube, database_, cubes()[size_t(index)].name, credentials_);
      *out = cube;
      return h;
    });
  }

 private:
  const std::vector<cube::CubeDefinition>& cubes() const { return database_->definition().cubes; }

  std::shared_ptr<const cube::Database> database_;
  cube::Credentials credentials_;
};

}  // namespace

HRESULT ConnectionObject::GetCubes(IOlapCubes** out) {
  return guarded(iid, [&] {
    // Replaces only the connection's own reference; cubes and lists given out earlier share
    // ownership of the older database.
    database_ = cube::Database::asDefinedNow(database_);
    return give<CubesObject>(out, database_, credentials_);
  });
}

HRESULT ConnectionObject::GetName(BSTR* out) {
  return giveText(database_->definition().path, out);
}

HRESULT ConnectionObject::OpenCube(const char16_t* name, IOlapCube** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  return guarded(iid, [&]() -> HRESULT {
    database_ = cube::Database::asDefinedNow(database_);
    // Letter case does not matter, and the first match wins. The cube object gets the name as the
    // definition spells it, not as the caller did.
    const std::string wanted = lowerText(textOf(name));
    for (const cube::CubeDefinition& cube : database_->definition().cubes)
      if (lowerText(cube.name) == wanted) return give<CubeObject>(out, database_, cube.name, credentials_);
    // Unlike an unknown dimension, which has a result code of its own, an unknown cube is reported
    // by a failure that carries the name as the caller gave it.
    throw cells::Failure(DriverCode::Failed, cubeText::noCube, {textOf(name)});
  });
}

}  // namespace vr::molap
