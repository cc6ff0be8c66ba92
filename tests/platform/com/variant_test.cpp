/*
 * Tests how variants change type, are read and written as text, follow references and hold arrays.
 * Most tests are tables of cases run through one loop, which converts a copy of the value and
 * compares status, type and text. The conversions name their locale where the outcome depends on
 * it. The array test also uses the Shape object, whose reference count shows who owns what.
 */
#include "platform/com/variant.h"

#include "platform/com/exact.h"
#include "platform/com/font.h"
#include "platform/com/safe_array.h"
#include "platform/system/locale.h"
#include "shape.h"

using namespace vr;

namespace {

// The text must be a number that fits a decimal, as neither step is checked. The type is set last
// because in the Windows layout of VARIANT the decimal lies over the type field too.
Variant decimal(const char* text) {
  Variant v;
  v.decVal = *Exact::read(text)->decimal();
  v.vt = VT_DECIMAL;
  return v;
}
// Sets the raw bits, so one pattern can be read as different types: 0xFF is -1 as VT_I1 and 255 as
// VT_UI1.
Variant of(VarType type, uint64_t bits) {
  Variant v;
  v.vt = type;
  v.ullVal = bits;
  return v;
}
constexpr HRESULT kMismatch = DISP_E_TYPEMISMATCH, kOverflow = DISP_E_OVERFLOW;

}  // namespace

TEST_CASE("values change their type: rounded half to even, refused beyond the range") {
  // Halves go to the even neighbour: 2.5 gives 2 and 3.5 gives 4. Currency keeps four places, so
  // 0.03125 is 312.5 ten-thousandths and becomes 0.0312, while 0.09375 is 937.5 and becomes
  // 0.0938. True is -1, which as an unsigned byte is 255.
  struct {
    Variant from;
    VarType type;
    const char* text;  // the result as a text
  } cases[] = {
      {2.5, VT_I4, "2"},
      {3.5, VT_I2, "4"},
      {-0.5, VT_I4, "0"},
      {255.4, VT_UI1, "255"},
      {"2.5", VT_I4, "2"},
      {CURRENCY{-25000}, VT_I4, "-2"},
      {decimal("7.50"), VT_I8, "8"},
      {0.03125, VT_CY, "0.0312"},
      {0.09375, VT_CY, "0.0938"},
      {decimal("0.00015"), VT_CY, "0.0002"},
      {0.1, VT_DECIMAL, "0.1"},
      {decimal("79228162514264337593543950335"), VT_R8, "7.92281625142643E+28"},
      {true, VT_I4, "-1"},
      {true, VT_UI1, "255"},
      {0.001, VT_BOOL, "True"},
      {Variant(), VT_R8, "0"},
      {Variant(), VT_BSTR, ""},
      {of(VT_UI8, UINT64_MAX), VT_BSTR, "18446744073709551615"},
      {of(VT_I1, 0xFF), VT_I4, "-1"},
      {of(VT_UI1, 0xFF), VT_I4, "255"},
      {2.0, VT_DATE, "1/1/1900"},
      {Variant::date(1.5), VT_R8, "1.5"},
  };
  for (auto& c : cases) {
    Variant v = c.from;
    CAPTURE(c.text);
    CHECK(v.changeType(c.type, LOCALE_ENGLISH_US) == S_OK);
    CHECK(v.vt == c.type);
    // The second conversion turns the result into text, so a single column can state results of
    // different types.
    CHECK(v.changeType(VT_BSTR, LOCALE_ENGLISH_US) == S_OK);
    CHECK(v.text() == c.text);
  }
  // The range is tested after rounding: 32767.5 rounds to 32768, one too many for VT_I2. As
  // currency 1e15 would need 1e19 units, more than 64 bits with a sign can hold. Text that is no
  // number is a mismatch, but "1e400" is one and overflows.
  struct {
    Variant from;
    VarType type;
    HRESULT status;
  } refused[] = {
      {256, VT_UI1, kOverflow},
      {-1, VT_UI4, kOverflow},
      {32767.5, VT_I2, kOverflow},
      {9.3e18, VT_I8, kOverflow},
      {1e39, VT_R4, kOverflow},
      {1e15, VT_CY, kOverflow},
      {1e30, VT_DECIMAL, kOverflow},
      {3e6, VT_DATE, kOverflow},
      {"1e400", VT_R8, kOverflow},
      {"twelve", VT_I4, kMismatch},
      {"", VT_I4, kMismatch},
      {"maybe", VT_BOOL, kMismatch},
      {Variant::null(), VT_I4, kMismatch},
      {Variant::missing(), VT_BSTR, kMismatch},
      {1, VT_DISPATCH, kMismatch},
      {1, 99, DISP_E_BADVARTYPE},
  };
  for (auto& c : refused) {
    Variant v = c.from;
    CHECK(v.changeType(c.type, LOCALE_ENGLISH_US) == c.status);
    CHECK(v.vt == c.from.vt);  // a refused value stays
  }
}

// Fifteen significant digits are written, which hides the binary remainder of 0.1 + 0.2. A number
// of fifteen digits is still written out, and 1e15 takes an exponent. Small numbers take one when
// the digits would run too long: 0.00001 stays plain, 1/30 does not.
TEST_CASE("real numbers are written with the digits that count") {
  struct {
    double value;
    const char* text;
  } cases[] = {{0, "0"},
               {0.1 + 0.2, "0.3"},
               {1.0 / 3, "0.333333333333333"},
               {1.0 / 30, "3.33333333333333E-02"},
               {0.00001, "0.00001"},
               {123456789012345, "123456789012345"},
               {1e15, "1E+15"},
               {-1234.5, "-1234.5"},
               {1e-20, "1E-20"}};
  for (auto& c : cases) CHECK(Variant(c.value).text() == c.text);
  Variant small;
  // A float needs its own, shorter precision: 0.1f widened to double would show as
  // 0.100000001490116 with fifteen digits.
  small.vt = VT_R4;
  small.fltVal = 0.1f;
  CHECK(small.text() == "0.1");
}

TEST_CASE("numbers and dates are read and written by the settings of a country") {
  // In German the point groups thousands and the comma starts the decimals, the reverse of
  // English; in French the groups are divided by spaces.
  constexpr LCID kGerman = 0x407, kFrench = 0x40C;
  struct {
    LCID lcid;
    const char* text;
    double number;
  } numbers[] = {
      {LOCALE_ENGLISH_US, " 1,234.50 ", 1234.5},
      {LOCALE_ENGLISH_US, "($12.25)", -12.25},
      {LOCALE_ENGLISH_US, "12-", -12},
      {LOCALE_ENGLISH_US, "1.5e3", 1500},
      {kGerman, "1.234,5", 1234.5},
      {kGerman, "-12,25 €", -12.25},
      {kFrench, "1 234,5", 1234.5},
  };
  for (auto& c : numbers) {
    Variant v(c.text);
    CAPTURE(c.text);
    CHECK(v.changeType(VT_R8, c.lcid) == S_OK);
    CHECK(v.dblVal == c.number);
  }
  Variant half(0.5);
  CHECK(half.changeType(VT_BSTR, kGerman) == S_OK);
  CHECK(half.text() == "0,5");

  // A date is a count of days with the time as its fraction: 36585 is 29 February 2000, and 13:30
  // adds 13.5 / 24 = 0.5625. When written, a time of midnight is dropped, and day 0 shows only its
  // time.
  struct {
    LCID lcid;
    const char* text;
    double date;
    const char* written;
  } dates[] = {
      {LOCALE_ENGLISH_US, "2/29/2000", 36585, "2/29/2000"},
      {LOCALE_ENGLISH_US, "2000-02-29 13:30", 36585.5625, "2/29/2000 1:30:00 PM"},
      {LOCALE_ENGLISH_US, "Feb 29, 2000", 36585, "2/29/2000"},
      {LOCALE_ENGLISH_US, "29 February 00 6 pm", 36585.75, "2/29/2000 6:00:00 PM"},
      {LOCALE_ENGLISH_US, "29/2/2000", 36585, "2/29/2000"},  // no month 29: the other way round
      {LOCALE_ENGLISH_US, "12:00 AM", 0, "12:00:00 AM"},
      {kGerman, "29.2.2000", 36585, "29.02.2000"},
      {kGerman, "1.2.2000 13:30:15", 36557.5626736111, "01.02.2000 13:30:15"},
  };
  for (auto& c : dates) {
    Variant v(c.text);
    CAPTURE(c.text);
    CHECK(v.changeType(VT_DATE, c.lcid) == S_OK);
    // The table rounds the fraction to ten places, so the comparison allows a tiny part of a
    // second.
    CHECK(v.dblVal == doctest::Approx(c.date).epsilon(1e-12));
    CHECK(v.changeType(VT_BSTR, c.lcid) == S_OK);
    CHECK(v.text() == c.written);
  }
  // Each one fails in whichever order day and month are read, or has an hour out of range, too
  // many parts, or no date at all.
  for (const char* bad : {"2/30/2000", "13/13/2000", "25:00", "1/2/3/4", "Monday", "13 pm"}) {
    Variant v(bad);
    CHECK(v.changeType(VT_DATE, LOCALE_ENGLISH_US) == DISP_E_TYPEMISMATCH);
  }
}

TEST_CASE("references are followed, an object counts as its default property") {
  int32_t number = 7;
  Variant reference, twice, value;
  reference.vt = VT_BYREF | VT_I4;
  reference.plVal = &number;
  twice.vt = VT_BYREF | VT_VARIANT;
  twice.pvarVal = &reference;
  // Two steps are followed here, from `twice` to `reference` to the number 7.
  CHECK(VariantChangeType(&value, &twice, 0, VT_BSTR) == S_OK);
  CHECK(value.text() == "7");
  // The text is first converted to the type the reference points at, then written through it, so
  // `number` itself changes.
  CHECK(VariantStoreInd(&reference, &(value = "12")) == S_OK);
  CHECK(number == 12);
  CHECK(VariantStoreInd(&reference, &(value = "x")) == DISP_E_TYPEMISMATCH);
  // A reference to itself has to be refused, or following it would never end.
  twice.pvarVal = &twice;
  CHECK(VariantCopyInd(&value, &twice) == E_INVALIDARG);

  ComPtr<IFont> font = OleCreateFontIndirect({.name = "Arial"});
  Variant object(font.as<IFontDisp>().get());
  CHECK(object.text() == "Arial");
  // The flag forbids asking the object for its default property, here the font's name, which
  // leaves nothing to convert.
  CHECK(VariantChangeType(&value, &object, VARIANT_NOVALUEPROP, VT_BSTR) == DISP_E_TYPEMISMATCH);
}

TEST_CASE("arrays keep their bounds and own what lies in them") {
  // Each pair is a count and a lowest index, so the indexes run from 5 to 6 and from -1 to 1.
  SAFEARRAYBOUND bounds[] = {{2, 5}, {3, -1}};
  SAFEARRAY* array = SafeArrayCreate(VT_VARIANT, 2, bounds);
  // The plain pointer is only for looking at the count; it holds no reference and dangles once the
  // arrays are gone.
  auto* shape = new Shape;
  {
    ComPtr<IShape> held(shape);
    for (int32_t i : {5, 6})
      for (int32_t j : {-1, 0, 1}) {
        int32_t at[] = {i, j};
        // The shape goes in where j is 0, once for each i. The other places hold numbers that tell
        // their indexes: 6 and -1 give 59.
        Variant v = j ? Variant(i * 10 + j) : Variant(held.get());
        CHECK(SafeArrayPutElement(array, at, &v) == S_OK);
      }
  }
  // The two elements own one reference each, and `held` has given up its own.
  CHECK(shape->RefCount() == 2);
  int32_t bound = 0, outside[] = {7, 0}, inside[] = {6, 1};
  // Dimensions are counted from 1 here; the second ends at -1 + 3 - 1 = 1.
  CHECK(SafeArrayGetUBound(array, 2, &bound) == S_OK);
  CHECK(bound == 1);
  Variant element;
  CHECK(SafeArrayGetElement(array, outside, &element) == DISP_E_BADINDEX);
  CHECK(SafeArrayGetElement(array, inside, element.out()) == S_OK);
  CHECK(element.lVal == 61);

  Variant whole;
  whole.vt = VT_ARRAY | VT_VARIANT;
  // From here the variant owns the array, which must not be destroyed separately.
  whole.parray = array;
  Variant copy = whole;
  // Copying the variant copies the array and its elements, so two more references appear.
  CHECK(shape->RefCount() == 4);
  VARIANT* data;
  CHECK(SafeArrayAccessData(copy.parray, reinterpret_cast<void**>(&data)) == S_OK);
  // Element 0 is (5, -1), element 1 is (6, -1), and (6, 1) comes last as element 5.
  CHECK(data[1].lVal == 59);  // the first index runs fastest
  CHECK(data[5].lVal == 61);
  // While the data are being accessed the array is locked, and clearing has to fail or `data`
  // would dangle.
  CHECK(VariantClear(&copy) == DISP_E_ARRAYISLOCKED);
  CHECK(SafeArrayUnaccessData(copy.parray) == S_OK);
  copy = whole = Variant();
  CHECK(Shape::alive == 0);

  // 2^31 times 2^31 elements of 4 bytes make 2^64 bytes, which wraps to 0 in 64 bits; the size
  // must be checked before it is used.
  SAFEARRAYBOUND huge[] = {{0x80000000, 0}, {0x80000000, 0}};
  CHECK(SafeArrayCreate(VT_I4, 2, huge) == nullptr);
  CHECK(SafeArrayCreate(VT_EMPTY, 1, bounds) == nullptr);
  SAFEARRAYBOUND three{3, 0};
  SAFEARRAY* texts = SafeArrayCreate(VT_BSTR, 1, &three);
  int32_t first = 0;
  Bstr name("Table"), back;
  // For strings the element is passed as the BSTR itself, not as a pointer to it. The array keeps
  // its own copy, so `name` still frees its string.
  CHECK(SafeArrayPutElement(texts, &first, name.get()) == S_OK);
  CHECK(SafeArrayGetElement(texts, &first, back.out()) == S_OK);
  CHECK(back.text() == "Table");
  CHECK(SafeArrayDestroy(texts) == S_OK);
}
