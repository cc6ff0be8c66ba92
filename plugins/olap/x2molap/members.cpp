/*
 * Serves a cube's dimensions to COM clients: moving through the member tree, enumerating it, and
 * choosing members with filters. Objects share the cube through a DimensionPlace and name members
 * by their index in outline order, where a member's descendants follow it directly up to its
 * `end`. A filter holds one flag per member; Add sets flags, and DimensionObject and
 * EnumeratorObject read them. Objects that clients hand back are first checked to be of this cube
 * and dimension, since an index means nothing elsewhere. Failures thrown inside `guarded` become
 * status codes.
 */
#include "plugins/olap/x2molap/members.h"

#include <algorithm>
#include <charconv>

#include "framework/base/text.h"

namespace vr::molap {

using cells::Failure;

namespace {

// How the names of generations end; the levels of names count from 0.
constexpr std::string_view kLevelWord = ", Level ", kGenerationWord = ", Gen ";

// Only keeps the name and relation. The name is looked up in FilterObject::Add, so an unknown one
// fails there and not in Set.
class FieldFilterObject final : public Served<IOlapFieldFilter> {
 public:
  HRESULT Set(const char16_t* name, int32_t with) override {
    return guarded(iid, [&] {
      uniqueName = textOf(name);
      relation = with;
      return S_OK;
    });
  }
  std::string uniqueName;
  int32_t relation = 0;
};

// Goes through the members of a dimension, each behind its descendants.
class EnumeratorObject final : public Served<IOlapMemberEnumerator> {
 public:
  // Builds the whole list at once, so the filter isn't needed afterwards and later changes to it
  // don't show. With Year at 0 (end 3), Q1 at 1 (end 2) and Q2 at 2 (end 3), Q1 closes before 2,
  // then Q2 and Year close before 3: the order is Q1, Q2, Year.
  EnumeratorObject(DimensionPlace dimension, const FilterObject* filter) : dimension_(std::move(dimension)) {
    std::vector<MemberIndex> open;  // The member and those above it wait for its descendants.
    const auto closeBefore = [&](MemberIndex i) {
      for (; !open.empty() && (*dimension_)[open.back()].end <= i; open.pop_back()) {
        const MemberIndex closed = open.back();
        if (dimension_.isShown(closed) && (!filter || filter->chosen[closed])) members_.push_back(closed);
      }
    };
    for (MemberIndex i = 0; i < dimension_->size(); ++i) {
      closeBefore(i);
      open.push_back(i);
    }
    // Closes what is still open, at least the last member and those above it.
    closeBefore(dimension_->size());
  }

  HRESULT Next(int32_t count, IOlapMember** out) override {
    if (!out || count < 0) return E_POINTER;
    // All slots are cleared first: asked for 5 with 3 left, it gives three members, two nulls and
    // S_FALSE.
    std::fill_n(out, count, nullptr);
    return guarded(iid, [&] {
      for (; count > 0 && next_ < members_.size(); --count, ++out)
        if (HRESULT h = give<MemberObject>(out, dimension_, members_[next_++]); failed(h)) return h;
      return count == 0 ? S_OK : S_FALSE;
    });
  }
  HRESULT Reset() override {
    next_ = 0;
    return S_OK;
  }

 private:
  DimensionPlace dimension_;
  std::vector<MemberIndex> members_;
  size_t next_ = 0;
};

class DimensionObject final : public Served<IOlapDimension> {
 public:
  explicit DimensionObject(DimensionPlace dimension) : dimension_(std::move(dimension)) {}

  HRESULT GetName(BSTR* out) override { return giveText(dimension_->name, out); }
  HRESULT GetGenerationCount(int16_t* out) override {
    return answer(int16_t(dimension_->generationNames.size()), out);
  }
  HRESULT NewMemberFilter(IOlapMemberFilter** out) override {
    return guarded(iid, [&] { return give<FilterObject>(out, dimension_); });
  }
  HRESULT SetFilter(IOlapMemberFilter* filter,
                    int16_t) override {  // The filter's members tell the last generation, too.
    FilterObject* ours = filterFrom(filter, *dimension_.cube);
    // A filter's flags are indexed by the members of its own dimension, so one of another
    // dimension is refused. Null takes the present filter away.
    if (filter && (!ours || ours->dimension.dimension != dimension_.dimension)) return E_INVALIDARG;
    filter_ = ComPtr<FilterObject>(ours);
    return S_OK;
  }
  HRESULT GetMember(const char16_t* uniqueName, IOlapMember** out) override {
    return guarded(iid,
                   [&] { return give<MemberObject>(out, dimension_, dimension_.find(textOf(uniqueName))); });
  }
  HRESULT EnumerateMembers(IOlapMemberFilter* filter, IOlapMemberEnumerator** out) override {
    const FilterObject* ours = filterFrom(filter, *dimension_.cube);
    if (filter && (!ours || ours->dimension.dimension != dimension_.dimension)) return E_INVALIDARG;
    return guarded(iid, [&] { return give<EnumeratorObject>(out, dimension_, ours); });
  }

  HRESULT GetRoot(int16_t* hasHierarchy, IOlapMember** out) override {
    if (!hasHierarchy) return E_POINTER;
    *hasHierarchy = 1;
    // The root is no member of the outline; it is a MemberObject with kNoMember, which the calls
    // below treat apart.
    return guarded(iid, [&] { return give<MemberObject>(out, dimension_, kNoMember); });
  }
  HRESULT GetFirstChild(IOlapMember* of, int16_t filtered, IOlapMember** out) override {
    const MemberObject* parent = ownMember(of);
    if (!parent) return E_INVALIDARG;
    const bool isRoot = parent->member == kNoMember;
    // In outline order the first top member is member 0.
    return giveShown(isRoot ? 0 : dimension_->firstChild(parent->member), filtered, out);
  }
  HRESULT GetNextSibling(IOlapMember* of, int16_t filtered, IOlapMember** out) override {
    const MemberObject* member = ownMember(of);
    if (!member) return E_INVALIDARG;
    // The root has no siblings; kNoMember makes giveShown answer S_FALSE.
    return giveShown(member->member == kNoMember ? kNoMember : dimension_->nextSibling(member->member),
                     filtered, out);
  }

  // Takes names as GetGenerationName makes them, in any case. For a dimension Time, "Time, Gen 2"
  // gives generation 2, and "Time, Level 1" gives generation 2 as well, with isLevel set.
  HRESULT ParseGenerationName(const char16_t* name, int16_t* generation, int16_t* isLevel) override {
    if (!generation || !isLevel) return E_POINTER;
    return guarded(iid, [&] {
      const std::string text = textOf(name);
      for (const std::string_view word : {kLevelWord, kGenerationWord}) {
        const size_t end = dimension_->name.size() + word.size();
        if (lowerText(text.substr(0, end)) != lowerText(dimension_->name + std::string(word))) continue;
        int number = 0;
        const auto [rest, fault] = std::from_chars(text.data() + end, text.data() + text.size(), number);
        // Something behind the number, as in "Gen 2x", makes the name invalid.
        if (fault != std::errc() || rest != text.data() + text.size()) break;
        if (word == kLevelWord) ++number;
        if (number < 1 || size_t(number) > dimension_->generationNames.size()) break;
        *generation = int16_t(number);
        *isLevel = word == kLevelWord;
        return S_OK;
      }
      return E_INVALIDARG;
    });
  }
  HRESULT GetGenerationName(int16_t generation, int16_t asLevel, BSTR* out) override {
    if (generation < 1 || size_t(generation) > dimension_->generationNames.size()) return E_INVALIDARG;
    return guarded(iid, [&] {
      // Generation 3 is written as ", Gen 3" or ", Level 2".
      return giveText(dimension_->name + std::string(asLevel ? kLevelWord : kGenerationWord) +
                          std::to_string(asLevel ? generation - 1 : generation),
                      out);
    });
  }

 private:
  // Null also for a member of another dimension of the same cube.
  const MemberObject* ownMember(IOlapMember* member) const {
    const MemberObject* ours = memberFrom(member, *dimension_.cube);
    return ours && ours->dimension.dimension == dimension_.dimension ? ours : nullptr;
  }
  // Gives the member, or the next one beside it that is shown; with a filter, only if that chooses it or a
  // descendant of it.
  HRESULT giveShown(MemberIndex i, int16_t filtered, IOlapMember** out) const {
    if (!out) return E_POINTER;
    *out = nullptr;
    // Looks at the member and its descendants, from i up to its end. A quarter of which just one
    // month is chosen is therefore still given, or the client couldn't get down to that month.
    const auto isChosen = [&] {
      if (!filtered || !filter_) return true;
      const auto& chosen = filter_->chosen;
      return std::find(chosen.begin() + i, chosen.begin() + (*dimension_)[i].end, true) !=
             chosen.begin() + (*dimension_)[i].end;
    };
    while (i != kNoMember && !(dimension_.isShown(i) && isChosen())) i = dimension_->nextSibling(i);
    if (i == kNoMember) return S_FALSE;
    return guarded(iid, [&] { return give<MemberObject>(out, dimension_, i); });
  }

  const DimensionPlace dimension_;
  ComPtr<FilterObject> filter_;
};

}  // namespace

// Tries the unique name, then a name or alias across the cube, which counts only if it lies in
// this dimension. It throws where nothing fits, so callers must run it within `guarded`, which
// answers kOlapNoSuchMember.
MemberIndex DimensionPlace::find(const std::string& name) const {
  const MemberIndex exact = (*this)->findByUniqueName(name);
  if (exact != kNoMember) return exact;
  const auto named = cube->findMember(name);
  if (named && named->dimension == dimension) return named->member;
  // A column of fixed length has blanks behind the name.
  if (name.ends_with(' ')) return find(name.substr(0, name.find_last_not_of(' ') + 1));
  throw NoSuchMember(DriverCode::Failed, cubeText::noMember, {(*this)->name, name});
}

// ---- Members

HRESULT MemberObject::GetName(BSTR* out) {
  return giveText(member == kNoMember ? dimension->name : (*dimension)[member].name, out);
}
HRESULT MemberObject::GetAlias(BSTR* out) {
  return giveText(member == kNoMember ? std::string() : (*dimension)[member].alias, out);
}
HRESULT MemberObject::GetUniqueName(BSTR* out) {
  return guarded(IOlapMember::iid, [&] { return giveText(dimension->uniqueName(member), out); });
}
HRESULT MemberObject::GetGeneration(int16_t* out) {
  // Generations of members count from 1, which leaves 0 for the root.
  return answer(member == kNoMember ? int16_t(0) : int16_t((*dimension)[member].generation), out);
}
HRESULT MemberObject::GetPlaceByAlias(int32_t* out) {
  // The root sorts behind all members.
  return answer(member == kNoMember ? INT32_MAX : int32_t((*dimension)[member].placeByAlias), out);
}

// ---- Filters

HRESULT FilterObject::NewFieldFilter(IOlapFieldFilter** out) {
  return guarded(iid, [&] { return give<FieldFilterObject>(out); });
}

// The mode is not needed: without a field filter, all members are meant.
HRESULT FilterObject::Add(IOlapFieldFilter* filter, int32_t) {
  // Walking starts again, since members before the old place may now be chosen.
  next_ = 0;
  if (!filter) {
    chosen.assign(chosen.size(), true);
    return S_OK;
  }
  const auto* field = dynamic_cast<FieldFilterObject*>(filter);
  if (!field) return E_INVALIDARG;
  return guarded(iid, [&] {
    // Throws before any flag is changed if the name is unknown.
    const MemberIndex member = dimension.find(field->uniqueName);
    switch (OlapRelation(field->relation)) {
      case OlapRelation::Children:
        for (MemberIndex i = dimension->firstChild(member); i != kNoMember; i = dimension->nextSibling(i))
          chosen[i] = true;
        break;
      case OlapRelation::Descendants:
        // Leaves out the member itself: for member 4 with end 8, this chooses 5, 6 and 7.
        std::fill(chosen.begin() + member + 1, chosen.begin() + (*dimension)[member].end, true);
        break;
      // Any other relation means the member alone.
      default: chosen[member] = true;
    }
    return S_OK;
  });
}

HRESULT FilterObject::GetGenerationRange(int16_t* first, int16_t* count) {
  if (!first || !count) return E_POINTER;
  // Members chosen in generations 2 and 4 give first 2 and count 3, though none may be chosen in
  // 3.
  int lowest = INT16_MAX, highest = 0;
  for (MemberIndex i = 0; i < chosen.size(); ++i)
    if (chosen[i]) {
      lowest = std::min<int>(lowest, (*dimension)[i].generation);
      highest = std::max<int>(highest, (*dimension)[i].generation);
    }
  // Still 0 if nothing is chosen, and then there is no range to tell.
  if (highest == 0) return E_FAIL;
  *first = int16_t(lowest);
  *count = int16_t(highest - lowest + 1);
  return S_OK;
}

HRESULT FilterObject::GetFirstMember(IOlapMember** out) {
  next_ = 0;
  return GetNextMember(out);
}

// Continues behind the member given last and skips chosen members that aren't shown. At the end it
// keeps answering S_FALSE until GetFirstMember or Add starts again.
HRESULT FilterObject::GetNextMember(IOlapMember** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  while (next_ < chosen.size() && !(chosen[next_] && dimension.isShown(next_))) ++next_;
  if (next_ == chosen.size()) return S_FALSE;
  return guarded(iid, [&] { return give<MemberObject>(out, dimension, next_++); });
}

MemberObject* memberFrom(IOlapMember* member, const Cube& cube) {
  auto* ours = dynamic_cast<MemberObject*>(member);
  // Cubes are told apart by address, so an equal cube held in another object doesn't count.
  return ours && ours->dimension.cube.get() == &cube ? ours : nullptr;
}

FilterObject* filterFrom(IOlapMemberFilter* filter, const Cube& cube) {
  auto* ours = dynamic_cast<FilterObject*>(filter);
  return ours && ours->dimension.cube.get() == &cube ? ours : nullptr;
}

// Not within `guarded`: an exception while making the object reaches the caller.
HRESULT giveDimension(const std::shared_ptr<Cube>& cube, uint32_t dimension, IOlapDimension** out) {
  return give<DimensionObject>(out, DimensionPlace{cube, dimension});
}

}  // namespace vr::molap
