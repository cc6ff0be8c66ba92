// Dimensions with their members, and the filters that select some.
#pragma once
#include <memory>
#include <vector>

#include "plugins/olap/common/cube/cube.h"
#include "plugins/olap/x2molap/served.h"

namespace vr::molap {

using cube::Cube;
using cube::kNoMember;
using cube::MemberIndex;

// A dimension within its cube, which it keeps.
struct DimensionPlace {
  std::shared_ptr<Cube> cube;
  uint32_t dimension = 0;

  const cube::Dimension& operator*() const { return cube->dimensions()[dimension]; }
  const cube::Dimension* operator->() const { return &**this; }
  // By unique name, name or alias. Throws Failure when the dimension has no such member.
  MemberIndex find(const std::string& name) const;
  bool isShown(MemberIndex i) const { return cube->isShown({dimension, i}); }
};

class MemberObject final : public Served<IOlapMember, IOlapAliasOrder> {
 public:
  // kNoMember is the root above the top members.
  MemberObject(DimensionPlace dimension, MemberIndex member)
      : dimension(std::move(dimension)), member(member) {}

  HRESULT GetName(BSTR*) override;
  HRESULT GetAlias(BSTR*) override;
  HRESULT GetUniqueName(BSTR*) override;
  HRESULT GetGeneration(int16_t*) override;
  HRESULT GetPlaceByAlias(int32_t*) override;

  const DimensionPlace dimension;
  const MemberIndex member;
};

class FilterObject final : public Served<IOlapMemberFilter> {
 public:
  explicit FilterObject(DimensionPlace dimension)
      : dimension(std::move(dimension)), chosen(this->dimension->size()) {}

  HRESULT NewFieldFilter(IOlapFieldFilter**) override;
  HRESULT Add(IOlapFieldFilter*, int32_t mode) override;
  HRESULT GetGenerationRange(int16_t* first, int16_t* count) override;
  HRESULT GetFirstMember(IOlapMember**) override;
  HRESULT GetNextMember(IOlapMember**) override;

  const DimensionPlace dimension;
  std::vector<bool> chosen;  // Of each member.

 private:
  MemberIndex next_ = 0;
};

// An object of ours that a client hands back, of the right cube or dimension; null for others.
MemberObject* memberFrom(IOlapMember*, const Cube&);
FilterObject* filterFrom(IOlapMemberFilter*, const Cube&);

HRESULT giveDimension(const std::shared_ptr<Cube>&, uint32_t dimension, IOlapDimension**);

}  // namespace vr::molap
