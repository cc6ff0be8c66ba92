// What a grid asks of a cube, and the values that it gets.
#pragma once
#include "plugins/olap/x2molap/members.h"

namespace vr::molap {

// AddSliceDim() recognises this class by a cast and reads the texts directly, which is why they
// are public.
class StringsObject final : public Served<IOlapStrings> {
 public:
  HRESULT AddString(const char16_t* text) override {
    return guarded(iid, [&] {
      texts.push_back(textOf(text));
      return S_OK;
    });
  }
  std::vector<std::string> texts;
};

// The cube is public so that GetCellValues() can refuse a spec that was made for another one, and
// the request so that it can be taken over from there.
class SliceSpecObject final : public Served<IOlapSliceSpec> {
 public:
  explicit SliceSpecObject(std::shared_ptr<Cube> cube) : cube(std::move(cube)) {}

  HRESULT AddSliceDim(const char16_t* dimension, int32_t axis, IOlapStrings* memberNames) override;
  HRESULT AddSliceDimFilter(int32_t axis, IOlapMemberFilter*) override;

  const std::shared_ptr<Cube> cube;
  cube::CellRequest request;

 private:
  // Answers E_INVALIDARG when the dimension is there already.
  HRESULT add(uint32_t dimension, int32_t axis, std::vector<MemberIndex>);
};

// Has its own request, so dimensions added to the slice spec later do not affect it.
class CellValuesObject final : public Served<IOlapCellValues, IOlapStoppableCellValues> {
 public:
  CellValuesObject(std::shared_ptr<Cube> cube, cube::CellRequest request)
      : cube_(std::move(cube)), request_(std::move(request)) {}

  HRESULT NewCellSpec(IOlapCellSpec**) override;
  // An empty check stands for a read without a caller's function to stop it.
  HRESULT Retrieve() override { return retrieve({}); }
  HRESULT RetrieveUnlessStopped(ShouldStop, void* context) override;

 private:
  HRESULT retrieve(const sql::StopCheck&);

  std::shared_ptr<Cube> cube_;
  cube::CellRequest request_;
  // Null until a retrieval has succeeded; NewCellSpec() refuses until then.
  std::shared_ptr<const cube::CellValues> values_;
};

}  // namespace vr::molap
