/*
 * Implements a font object that programs use through IFont and scripts through IFontDisp. Constant
 * tables describe the script's members, and `call` takes a member's number from them to the IFont
 * function. Setters of StdFont go through one template, which asks the listeners, stores the value
 * and then tells them. The functions at the end make a font from a description, read one back, or
 * replace the description in a font that already exists.
 */
#include "platform/com/font.h"

#include "platform/com/bstr.h"
#include "platform/com/class_factory.h"
#include "platform/com/connection.h"
#include "platform/com/type_table.h"

namespace vr {
namespace {

constexpr int16_t kNormal = 400, kBold = 700, kBoldFrom = 551;  // from where a weight is nearer to bold

// The tables refer to names by their place in this array, found while compiling. It begins with an
// empty text, and the results in kArgs, which have no name, use 0.
constexpr char kTexts[] =
    "\0StdFont\0IFontDisp\0Name\0Size\0Bold\0Italic\0Underline\0Strikethrough\0Weight\0Charset\0value";
consteval uint32_t at(std::string_view name) {
  return textAt(kTexts, name);
}
// Pairs of a getter's result and a setter's value, one pair for each type, shared by members of
// equal type: Bold, Italic, Underline and Strikethrough all use entries 4 and 5.
constexpr Arg kArgs[] = {
    {0, VT_BYREF | VT_BSTR, 0, ArgOut | ArgResult}, {at("value"), VT_BSTR, 0, ArgIn},
    {0, VT_BYREF | VT_CY, 0, ArgOut | ArgResult},   {at("value"), VT_CY, 0, ArgIn},
    {0, VT_BYREF | VT_BOOL, 0, ArgOut | ArgResult}, {at("value"), VT_BOOL, 0, ArgIn},
    {0, VT_BYREF | VT_I2, 0, ArgOut | ArgResult},   {at("value"), VT_I2, 0, ArgIn},
};
// The third column is also the case number in `call`, so a change of order has to be made in both.
constexpr Member kMembers[] = {
    // name, id, its place among IFont's functions, the first of its arguments in kArgs, their number
    {at("Name"), DISPID_FONT_NAME, 0, 0, 1, MemberGet},
    {at("Name"), DISPID_FONT_NAME, 1, 1, 1, MemberPut},
    {at("Size"), DISPID_FONT_SIZE, 2, 2, 1, MemberGet},
    {at("Size"), DISPID_FONT_SIZE, 3, 3, 1, MemberPut},
    {at("Bold"), DISPID_FONT_BOLD, 4, 4, 1, MemberGet},
    {at("Bold"), DISPID_FONT_BOLD, 5, 5, 1, MemberPut},
    {at("Italic"), DISPID_FONT_ITALIC, 6, 4, 1, MemberGet},
    {at("Italic"), DISPID_FONT_ITALIC, 7, 5, 1, MemberPut},
    {at("Underline"), DISPID_FONT_UNDER, 8, 4, 1, MemberGet},
    {at("Underline"), DISPID_FONT_UNDER, 9, 5, 1, MemberPut},
    {at("Strikethrough"), DISPID_FONT_STRIKE, 10, 4, 1, MemberGet},
    {at("Strikethrough"), DISPID_FONT_STRIKE, 11, 5, 1, MemberPut},
    {at("Weight"), DISPID_FONT_WEIGHT, 12, 6, 1, MemberGet},
    {at("Weight"), DISPID_FONT_WEIGHT, 13, 7, 1, MemberPut},
    {at("Charset"), DISPID_FONT_CHARSET, 14, 6, 1, MemberGet},
    {at("Charset"), DISPID_FONT_CHARSET, 15, 7, 1, MemberPut},
};
constexpr auto kIndex = indexOf(kMembers, kTexts);

// IFont gives flags as 32-bit integers, but scripts expect VARIANT_TRUE, which is -1 and not 1.
// After a failure the result is false, and the status tells why.
HRESULT getFlag(IFont& font, HRESULT (IFont::*get)(int32_t*), VARIANT_BOOL* to) {
  int32_t value = 0;
  HRESULT h = (font.*get)(&value);
  *to = value ? VARIANT_TRUE : VARIANT_FALSE;
  return h;
}

// `self` must be the IFont pointer that dispatchTarget gives, since the cast from void* cannot
// adjust it. Getters find in args[0] a pointer to the place of their result, setters the value
// itself.
HRESULT call(void* self, uint16_t member, VARIANT* args) {
  IFont& font = *static_cast<IFont*>(self);
  switch (member) {
    case 0: return font.get_Name(args[0].pbstrVal);
    case 1: return font.put_Name(args[0].bstrVal);
    case 2: return font.get_Size(args[0].pcyVal);
    case 3: return font.put_Size(args[0].cyVal);
    case 4: return getFlag(font, &IFont::get_Bold, args[0].pboolVal);
    case 5: return font.put_Bold(args[0].boolVal);
    case 6: return getFlag(font, &IFont::get_Italic, args[0].pboolVal);
    case 7: return font.put_Italic(args[0].boolVal);
    case 8: return getFlag(font, &IFont::get_Underline, args[0].pboolVal);
    case 9: return font.put_Underline(args[0].boolVal);
    case 10: return getFlag(font, &IFont::get_Strikethrough, args[0].pboolVal);
    case 11: return font.put_Strikethrough(args[0].boolVal);
    case 12: return font.get_Weight(args[0].piVal);
    case 13: return font.put_Weight(args[0].iVal);
    case 14: return font.get_Charset(args[0].piVal);
    case 15: return font.put_Charset(args[0].iVal);
  }
  return E_UNEXPECTED;
}

const Type* const kTypes[] = {&IFontDisp::type};
constexpr TypeLibrary kLibrary{
    .name = at("StdFont"), .major = 2, .count = 1, .texts = kTexts, .args = kArgs, .types = kTypes};

class StdFont : public Parts<CCmdTarget, IFont, DispatchOver<IFontDisp>, Connectable> {
 public:
  explicit StdFont(const FONTDESC& font) : font_(font) {}
  // Counts by letting notify call an empty function for each sink; S_OK keeps it going to the
  // last.
  bool HasSeveralListeners() {
    int listeners = 0;
    static_cast<void>(changes_.notify<IPropertyNotifySink>([&](IPropertyNotifySink&) {
      ++listeners;
      return S_OK;
    }));
    return listeners > 1;
  }
  // Neither asks nor tells the listeners, unlike the setters.
  void DescribeAnew(const FONTDESC& font) { font_ = font; }

  HRESULT get_Name(BSTR* out) override {
    if (!out) return E_POINTER;
    *out = SysAllocString(font_.name);
    return S_OK;
  }
  // A null BSTR has length 0 and is refused like an empty one.
  HRESULT put_Name(BSTR name) override {
    return SysStringLen(name) ? put(font_.name, textOf(name), DISPID_FONT_NAME) : E_INVALIDARG;
  }
  HRESULT get_Size(CURRENCY* out) override { return answer(font_.size, out); }
  HRESULT put_Size(CURRENCY size) override {
    return size.value > 0 ? put(font_.size, size, DISPID_FONT_SIZE) : E_INVALIDARG;
  }
  // Bold is not stored but derived from the weight: 550, halfway between 400 and 700, is still
  // normal, and 551 is bold.
  HRESULT get_Bold(int32_t* out) override { return answer(font_.weight >= kBoldFrom, out); }
  HRESULT put_Bold(int32_t bold) override {
    // Leaves a weight alone that is already on the wanted side: 600 stays 600 when bold is set,
    // and 300 stays 300 when it is cleared. Only a real switch gives 700 or 400.
    if (!bold == (font_.weight < kBoldFrom)) return S_OK;
    return put(font_.weight, bold ? kBold : kNormal, DISPID_FONT_BOLD);
  }
  HRESULT get_Italic(int32_t* out) override { return answer(font_.italic, out); }
  // Reduces the value to a bool first, so that 1 and -1 are the same and do not count as a change.
  HRESULT put_Italic(int32_t on) override { return put(font_.italic, on != 0, DISPID_FONT_ITALIC); }
  HRESULT get_Underline(int32_t* out) override { return answer(font_.underline, out); }
  HRESULT put_Underline(int32_t on) override { return put(font_.underline, on != 0, DISPID_FONT_UNDER); }
  HRESULT get_Strikethrough(int32_t* out) override { return answer(font_.strikethrough, out); }
  HRESULT put_Strikethrough(int32_t on) override {
    return put(font_.strikethrough, on != 0, DISPID_FONT_STRIKE);
  }
  HRESULT get_Weight(int16_t* out) override { return answer(font_.weight, out); }
  HRESULT put_Weight(int16_t weight) override { return put(font_.weight, weight, DISPID_FONT_WEIGHT); }
  HRESULT get_Charset(int16_t* out) override { return answer(font_.charset, out); }
  HRESULT put_Charset(int16_t charset) override { return put(font_.charset, charset, DISPID_FONT_CHARSET); }

  HRESULT Clone(IFont** out) override {
    // The copy gets the description only; listeners stay with this font.
    if (!out) return E_POINTER;
    *out = OleCreateFontIndirect(font_).detach();
    return S_OK;
  }
  HRESULT IsEqual(IFont* other) override {
    if (!other) return E_POINTER;
    // Reads the other font through its interface, so it need not be a StdFont.
    return describe(*other) == font_ ? S_OK : S_FALSE;
  }

 protected:
  void* dispatchTarget() override { return static_cast<IFont*>(this); }
  std::vector<CConnectionPoint*> connectionPoints() override { return {&changes_}; }

 private:
  // Setting the present value does nothing, so listeners hear of real changes only. Otherwise all
  // are asked before the field changes and told after it, so that in OnChanged they read the new
  // value.
  template <class T>
  HRESULT put(T& field, T value, int32_t id) {
    if (field == value) return S_OK;
    // S_FALSE counts as success for notify, so it is turned into a failure, which ends the asking
    // and leaves the field as it was. Any other answer, even an error, is taken as consent.
    const HRESULT refused = changes_.notify<IPropertyNotifySink>(
        [=](IPropertyNotifySink& sink) { return sink.OnRequestEdit(id) == S_FALSE ? E_ACCESSDENIED : S_OK; });
    if (failed(refused)) return refused;
    field = std::move(value);
    // Results of OnChanged are ignored; otherwise one failing listener would keep the news from
    // those after it.
    static_cast<void>(changes_.notify<IPropertyNotifySink>([=](IPropertyNotifySink& sink) {
      static_cast<void>(sink.OnChanged(id));
      return S_OK;
    }));
    return S_OK;
  }

  FONTDESC font_;
  CConnectionPoint changes_{*this, IPropertyNotifySink::iid};
  ModuleLock inUse_;
};

}  // namespace

const Type IFontDisp::type{.iid = IFontDisp::iid,
                           .name = at("IFontDisp"),
                           .kind = TypeDispatch,
                           .count = std::size(kMembers),
                           .members = kMembers,
                           .call = call,
                           .library = &kLibrary,
                           .index = kIndex.slots};

ComPtr<IFont> OleCreateFontIndirect(const FONTDESC& font) {
  // The ComPtr counts the first reference to the new object.
  return ComPtr<IFont>(new StdFont(font));
}

bool describeAnew(IFont& font, const FONTDESC& description) {
  auto* made = dynamic_cast<StdFont*>(&font);
  // Answers false, with the font untouched, for another implementation of IFont or when two or
  // more listeners are connected.
  if (!made || made->HasSeveralListeners()) return false;
  made->DescribeAnew(description);
  return true;
}

// Results of the getters are ignored: a flag that cannot be read becomes false. Weight is read
// rather than Bold, which would lose a value such as 600.
FONTDESC describe(IFont& font) {
  FONTDESC d;
  Bstr name;
  int32_t italic = 0, underline = 0, strikethrough = 0;
  static_cast<void>(font.get_Name(name.out()));
  static_cast<void>(font.get_Size(&d.size));
  static_cast<void>(font.get_Weight(&d.weight));
  static_cast<void>(font.get_Charset(&d.charset));
  static_cast<void>(font.get_Italic(&italic));
  static_cast<void>(font.get_Underline(&underline));
  static_cast<void>(font.get_Strikethrough(&strikethrough));
  d.name = name.text();
  d.italic = italic;
  d.underline = underline;
  d.strikethrough = strikethrough;
  return d;
}

}  // namespace vr
