/*
 * Checks how Variants are classified and converted to and from numbers, strings, dates and arrays.
 * The helpers wrap a value in two ways, as a reference to the bare value and as a reference to a
 * whole VARIANT, and most conversions are run on the plain and the wrapped forms with the same
 * expected result. The wrappers own nothing, so the wrapped Variant must outlive them.
 */
#include "framework/base/variant.h"

#include <cmath>

#include "platform/com/error_info.h"
#include "platform/com/safe_array.h"

using namespace vr;

namespace {

VARIANT referenceTo(VARIANT& v) {  // to its value
  VARIANT reference{};
  reference.vt = v.vt | VT_BYREF;
  // The value members form a union and share one address, so this pointer serves whichever type vt
  // names.
  reference.byref = &v.llVal;
  return reference;
}

VARIANT variable(VARIANT& v) {  // as a script hands it over
  VARIANT reference{};
  reference.vt = VT_VARIANT | VT_BYREF;
  reference.pvarVal = &v;
  return reference;
}

template <class T>
Variant arrayOf(VarType type, std::initializer_list<T> items, int32_t lowest = 0) {
  SAFEARRAYBOUND bound{uint32_t(items.size()), lowest};
  Variant array;
  array.vt = VT_ARRAY | type;
  array.parray = SafeArrayCreate(type, 1, &bound);
  // lowest is the function's own copy and doubles as the running index, so an array starting at 5
  // is filled at 5, 6 and 7.
  for (const T& item : items) {
    REQUIRE(SafeArrayPutElement(array.parray, &lowest, &item) == S_OK);
    ++lowest;
  }
  return array;
}

std::string kindsOf(const VARIANT& v, bool allowMissing) {
  const std::pair<const char*, bool (*)(const VARIANT&, bool)> tests[] = {
      {"integer ", IsVariantInteger}, {"number ", IsVariantNumber}, {"date ", IsVariantDate},
      {"string ", IsVariantString},   {"bool ", IsVariantBool},     {"dispatch ", IsVariantDispatch},
      {"unknown ", IsVariantUnknown}, {"array ", IsVariantArray},   {"objects ", IsVariantObjectArray},
  };
  std::string kinds;
  // Kinds are joined in the order of the table, so the expected strings must list them in that
  // order.
  for (auto [name, test] : tests)
    if (test(v, allowMissing)) kinds += name;
  return kinds;
}

}  // namespace

TEST_CASE("Variants: what an argument may be read as") {
  const std::pair<VarType, const char*> cases[] = {
      {VT_I2, "integer number "},
      {VT_I4, "integer number "},
      {VT_R8, "number "},
      {VT_R4, ""},
      {VT_NULL, ""},
      {VT_DATE, "date "},
      {VT_BSTR, "string "},
      {VT_BOOL, "bool "},
      {VT_DISPATCH, "dispatch "},
      {VT_UNKNOWN, "unknown "},
      {VT_ARRAY | VT_I2, "array "},
      {VT_ARRAY | VT_I4, "array "},
      {VT_ARRAY | VT_VARIANT, "array objects "},
      {VT_ARRAY | VT_DISPATCH, "objects "},
      {VT_ARRAY | VT_BSTR, ""},
  };
  for (auto [type, kinds] : cases) {
    CAPTURE(type);
    VARIANT v{};
    v.vt = type;
    CHECK(kindsOf(v, false) == kinds);
    // Allowing a missing argument must not widen what a present value passes for.
    CHECK(kindsOf(referenceTo(v), true) == kinds);
    v.vt |= VT_BYREF;  // to nowhere
    CHECK(kindsOf(v, false) == "");
  }
  // An empty Variant and the explicit mark for a missing argument both count as missing. A script
  // variable that holds either passes as an array even when nothing may be missing.
  for (Variant missing : {Variant(), Variant::missing()}) {
    CHECK(kindsOf(missing, false) == "");
    CHECK(kindsOf(missing, true) == "integer number date string bool dispatch unknown array objects ");
    CHECK(kindsOf(variable(missing), false) == "array objects ");
  }
}

TEST_CASE("Variants: values are read plain and by reference, other types as nothing") {
  // Only the matching kinds are converted: 2.5 is not cut to an integer, and true is no number.
  // The short keeps the low 16 bits, so 70000 becomes 70000 - 65536 = 4464.
  struct {
    Variant value;
    int32_t asLong;
    int16_t asShort;
    double asDouble;
    const char* asString;
    bool asBool;
  } cases[] = {
      {int16_t(-5), -5, -5, -5, "", false},
      {70000, 70000, 4464, 70000, "", false},
      {2.5, 0, 0, 2.5, "", false},
      {"Größe", 0, 0, 0, "Größe", false},
      {true, 0, 0, 0, "", true},
      {Variant::missing(), 0, 0, 0, "", false},
  };
  // A bare VARIANT does not free its content, so c.value stays the owner in both forms.
  for (auto& c : cases)
    for (const VARIANT& v : {VARIANT(c.value), referenceTo(c.value)}) {
      CHECK(VariantToLong(v) == c.asLong);
      CHECK(VariantToShort(v) == c.asShort);
      CHECK(VariantToDouble(v) == c.asDouble);
      CHECK(VariantToString(v) == c.asString);
      CHECK(VariantToBool(v) == c.asBool);
      CHECK(!VariantToDispatch(v));
      CHECK(!VariantToUnknown(v));
    }
  auto object = createErrorInfo({});
  Variant holding(static_cast<IUnknown*>(object.get()));
  CHECK(VariantToUnknown(referenceTo(holding)) == object.get());
}

TEST_CASE("Variants: dates and times") {
  constexpr int32_t k2000 = 2451544;  // 1 January
  // A DATE counts days from day 2415018, so k2000 gives 2451544 - 2415018 = 36526, and 64800 of
  // 86400 seconds add 0.75. One day before the base, a quarter of a day is subtracted: -1 - 0.25 =
  // -1.25. A missing day or time comes back as 0.
  const struct {
    DateTime given;
    std::optional<DATE> date;
    DateTime back;
  } cases[] = {
      {{k2000, 64800}, 36526.75, {k2000, 64800}},  {{k2000, kNoTime}, 36526, {k2000, 0}},
      {{kNoDate, 43200}, 0.5, {0, 43200}},         {{0, 43200}, 0.5, {0, 43200}},
      {{2415018, 21600}, 0.25, {0, 21600}},         // the base date stands for no date
      {{2415017, 21600}, -1.25, {2415017, 21600}},  // before it, the time counts away from 0
      {{1757217, kNoTime}, 36161, {2451179, 0}},    // the year 99 is 1999
      {{kNoDate, kNoTime}, std::nullopt, {0, 0}},  {{0, kNoTime}, std::nullopt, {0, 0}},
      {{5373484, 0}, std::nullopt, {0, 0}},  // the year 10000
  };
  for (auto& c : cases) {
    CAPTURE(c.given.day);
    Variant v = DateTimeToVariant(c.given.day, c.given.seconds);
    CHECK(v.vt == (c.date ? VT_DATE : VT_EMPTY));
    // Exact comparison works because quarters and halves of a day have exact binary values.
    if (c.date) CHECK(v.dblVal == *c.date);
    CHECK(VariantToDateTime(referenceTo(v)) == c.back);
  }
  CHECK(DateToVariant(k2000).dblVal == 36526);
  CHECK(DateToVariant(kNoDate).vt == VT_EMPTY);
  CHECK(VariantToDateTime(Variant::date(NAN)) == DateTime{0, 0});

  int32_t lost = 0;
  // Most seconds are no exact fraction of a day, so reading them back has to round. A large day
  // number leaves fewer bits for the time, hence the second check with k2000.
  for (int32_t second = 0; second < kSecondsPerDay; ++second)
    lost += VariantToDateTime(TimeToVariant(second)).seconds != second ||
            VariantToDateTime(DateTimeToVariant(k2000, second)).seconds != second;
  CHECK(lost == 0);
}

TEST_CASE("Variants: arrays of integers") {
  // The lists start at 0 whatever the lower bound of the array was. Words keep the low 16 bits, so
  // -1 becomes 0xFFFF. At an element of the wrong type the conversion stops, and those read before
  // it stay in the list.
  struct {
    Variant array;
    HRESULT status;
    QMArray<int32_t> longs;
    QMWordArray words;
  } cases[] = {
      {arrayOf<int32_t>(VT_I4, {1, 70000, 3}, 5), S_OK, {1, 70000, 3}, {1, 4464, 3}},
      {arrayOf<int16_t>(VT_I2, {-1, 2}, -1), S_OK, {-1, 2}, {0xFFFF, 2}},
      {arrayOf<int32_t>(VT_I4, {}), S_OK, {}, {}},
      {arrayOf<Variant>(VT_VARIANT, {1, int16_t(2), 3}), S_OK, {1, 2, 3}, {1, 2, 3}},
      {arrayOf<Variant>(VT_VARIANT, {1, "2", 3}), DISP_E_TYPEMISMATCH, {1}, {1}},
      {arrayOf<double>(VT_R8, {1}), DISP_E_TYPEMISMATCH, {}, {}},
  };
  for (auto& c : cases)
    for (const VARIANT& v : {VARIANT(c.array), referenceTo(c.array), variable(c.array)}) {
      // The 9 must be gone afterwards, even when the conversion fails.
      QMArray<int32_t> longs{9};
      QMWordArray words{9};
      CHECK(VariantToSafeArray(v, longs) == c.status);
      CHECK(VariantToWordArray(v, words) == c.status);
      CHECK(longs == c.longs);
      CHECK(words == c.words);
    }
}

TEST_CASE("Variants: what is no array") {
  Variant empty, number(5), table;
  const SAFEARRAYBOUND bounds[] = {{2, 0}, {2, 0}};
  table.vt = VT_ARRAY | VT_I4;
  table.parray = SafeArrayCreate(VT_I4, 2, bounds);
  // A variable holding nothing counts as an empty list in both conversions. One holding a number
  // is accepted for longs but refused for words, and a bare number or a table of two dimensions is
  // refused by both.
  const struct {
    VARIANT given;
    HRESULT longs, words;
  } cases[] = {
      {variable(empty), S_OK, S_OK},
      {variable(number), S_OK, E_INVALIDARG},
      {number, E_INVALIDARG, E_INVALIDARG},
      {table, E_INVALIDARG, E_INVALIDARG},
  };
  for (auto& c : cases) {
    QMArray<int32_t> longs;
    QMWordArray words;
    CHECK(VariantToSafeArray(c.given, longs) == c.longs);
    CHECK(VariantToWordArray(c.given, words) == c.words);
  }
}

TEST_CASE("Variants: a list becomes an array from 0 on, an empty one nothing") {
  Variant array;
  REQUIRE(MakeSafeArray({4, -5, 6}, array.out()) == S_OK);
  REQUIRE(array.vt == (VT_ARRAY | VT_I4));
  // The array begins at 0, so index 0 must give the first number, 4.
  int32_t first = 0, value = 0;
  CHECK(SafeArrayGetElement(array.parray, &first, &value) == S_OK);
  CHECK(value == 4);
  QMArray<int32_t> back;
  CHECK(VariantToSafeArray(array, back) == S_OK);
  CHECK(back == QMArray<int32_t>{4, -5, 6});
  // Reuses the Variant that held three numbers, which must be left without any array.
  CHECK(MakeSafeArray({}, array.out()) == S_OK);
  CHECK(array.vt == VT_EMPTY);
}
