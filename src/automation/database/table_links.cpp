/*
 * Serves the links between tables, adds them and deletes them. Add finds both tables by name, lets
 * LinkFields turn the client's arguments into column positions, has addToFormerLink merge in the
 * columns that are joined already, and only then changes the database. A CMTableLink holds its own
 * copy of the link. Positions count from one for clients and from zero in DBLinkInfo.
 */
#include "automation/database/table_links.h"

#include "automation/database/database_proxy.h"
#include "automation/database/table_fields.h"
#include "automation/served/field_argument.h"
#include "platform/com/safe_array.h"

namespace vr {
namespace {

constexpr size_t kMostFields = 32;  // on one side of a link

// ---- The fields that a client names for one side of a link

class LinkFields {
 public:
  LinkFields(RDReportDocument* report, DBDatabaseDefinition& database, uint16_t table) : report_(report) {
    // The columns are read once for all fields of this side; places in this list are the positions
    // that go into the link.
    refuse(database.GetTableFields(table, columns_));
  }

  std::vector<uint16_t> placesOf(const VARIANT& given) const {
    // Script hosts pass a reference to their variable. An empty one names no fields.
    const VARIANT& meant =
        given.vt == (VT_BYREF | VT_VARIANT) ? *static_cast<const VARIANT*>(given.byref) : given;
    // Only an empty variable passed by reference names no fields. An empty value passed directly
    // goes on to placeOf like any single one.
    if (&meant != &given && meant.vt == VT_EMPTY) return {};
    if (!(meant.vt & VT_ARRAY)) return {placeOf(meant, E_INVALIDARG)};
    std::vector<uint16_t> places;
    for (const Variant& element : elementsOf(meant)) places.push_back(placeOf(element, DISP_E_PARAMNOTFOUND));
    return places;
  }

 private:
  uint16_t placeOf(const VARIANT& given, HRESULT notFound) const {
    if (IsVariantInteger(given)) {
      // Position 3 of the client is place 2 here. Zero, negative numbers and those past the last
      // column are refused before the cast to 16 bits could change them.
      const int32_t position = VariantToLong(given);
      if (position < 1 || size_t(position) > columns_.size()) throw COleException(E_INVALIDARG);
      return uint16_t(position - 1);
    }
    if (!IsVariantString(given) && !IsVariantDispatch(given) && !IsVariantUnknown(given))
      throw COleException(E_INVALIDARG);
    // What FieldArgument throws for an unknown name is dropped, so that the caller's own code for
    // "not found" is the answer. A formula or another field that is no database field ends there
    // as well.
    try {
      const FieldArgument field(report_, given);
      const auto found = std::ranges::find(columns_, field->GetName(), &DBColumnInfo::name);
      if (field.as<RDDatabaseFieldDefinition>() && found != columns_.end())
        return uint16_t(found - columns_.begin());
    } catch (const COleException&) {
    }
    throw COleException(notFound);
  }

  static std::vector<Variant> elementsOf(const VARIANT& list) {
    const SAFEARRAY* array = list.vt & VT_BYREF ? *static_cast<SAFEARRAY**>(list.byref) : list.parray;
    int32_t first = 0, last = -1;
    VarType type = VT_EMPTY;
    refuse(SafeArrayGetLBound(array, 1, &first));
    refuse(SafeArrayGetUBound(array, 1, &last));
    refuse(SafeArrayGetVartype(array, &type));
    // The difference is taken in 64 bits, since bounds of a client may lie further apart than 32
    // bits can tell. Bounds 0 to 31 are 32 elements and pass, 0 to 32 are refused. An empty array
    // has its last bound one below the first and gives an empty list.
    if (SafeArrayGetDim(array) != 1 || int64_t(last) - first >= int64_t(kMostFields))
      throw COleException(E_INVALIDARG);
    std::vector<Variant> elements;
    for (int32_t i = first; i <= last; ++i) {
      Variant& element = elements.emplace_back();
      if (type == VT_VARIANT) {
        refuse(SafeArrayGetElement(array, &i, &element));
      } else {
        // Values of all types begin at the same place of a VARIANT, that of `byref`.
        refuse(SafeArrayGetElement(array, &i, &element.byref));
        // The type is set only once the value is there. If the fetch fails, the Variant is still
        // empty when it is destroyed.
        element.vt = type;
      }
    }
    return elements;
  }

  RDReportDocument* report_;
  std::vector<DBColumnInfo> columns_;
};

// ---- A key of several columns

bool haveCommon(const std::vector<uint16_t>& a, const std::vector<uint16_t>& b) {
  return std::ranges::find_first_of(a, b) != a.end();
}

// A program may link the columns of a key one by one, as a person does in the link diagram. Where one of them
// is linked already, the new link takes the place of the former one.
ErrorCode addToFormerLink(const DBDatabaseDefinition& database, DBLinkInfo& added) {
  // Without fields on both sides there is no pair of columns to merge, and the link goes on as the
  // client gave it.
  if (database.UsesDictionary() || added.fromFields.empty() || added.toFields.empty()) return 0;
  for (uint16_t place = 0; place < database.GetLinkCount(); ++place) {
    DBLinkInfo former;
    if (auto e = database.GetLinkInfo(place, former)) return e;
    // The direction counts: a link from B to A is no former link for one from A to B.
    if (former.fromTable != added.fromTable || former.toTable != added.toTable) continue;
    // A column that is joined already, on either side, makes this a link of its own and not one
    // more column of the key. The first link between the two tables decides.
    if (haveCommon(former.fromFields, added.fromFields) || haveCommon(former.toFields, added.toFields))
      return 0;
    if (former.joinType != added.joinType) {  // One link has one type.
      std::string alias;
      if (auto e = database.GetTableAlias(added.toTable, alias)) return e;
      return QMSetError(error::fieldsNotLinked, 0, alias);
    }
    // Fields are paired by their place in the two lists, so the former ones go in front on both
    // sides. Former {0} to {0} and added {1} to {2} become {0, 1} to {0, 2}. The lookup type,
    // partial match and index stay those of the new link.
    added.fromFields.insert(added.fromFields.begin(), former.fromFields.begin(), former.fromFields.end());
    added.toFields.insert(added.toFields.begin(), former.toFields.begin(), former.toFields.end());
    return 0;
  }
  return 0;
}

}  // namespace

// ---- One link

Kept<CCmdTarget> CMTableLink::SourceFields() const {
  return makeKept<CMDatabaseFieldDefinitions>(database(), link_.fromTable, link_.fromFields);
}
Kept<CCmdTarget> CMTableLink::DestinationFields() const {
  return makeKept<CMDatabaseFieldDefinitions>(database(), link_.toTable, link_.toFields);
}

// ---- All of them

Result<Kept<CMTableLink>> CMTableLinks::Item(int32_t index) const {
  if (index < 1 || index > Count()) return DISP_E_BADINDEX;
  DBLinkInfo link;
  if (auto e = database().GetLinkInfo(uint16_t(index - 1), link)) return e;
  return makeKept<CMTableLink>(database(), std::move(link));
}

// Finds the table by its name, which is that of one table only.
uint16_t CMTableLinks::placeOf(IDatabaseTable* table) const {
  if (!table) throw COleException(E_INVALIDARG);
  Bstr wanted;
  // Only the name is asked of the client's object, which need not be one of this report's own.
  refuse(table->get_Name(wanted.out()));
  std::string alias;
  for (uint16_t place = 0; place < database().GetTableCount(); ++place) {
    refuse(database().GetTableAlias(place, alias));
    if (alias == wanted.text()) return place;
  }
  throw COleException(DISP_E_PARAMNOTFOUND);
}

Result<Kept<CMTableLink>> CMTableLinks::Add(Ready, IDatabaseTable* from, IDatabaseTable* to,
                                            const VARIANT& fromFields, const VARIANT& toFields,
                                            VRLinkJoinType join, VRLinkLookUpType lookup, bool partialMatch,
                                            int16_t index) {
  // All arguments are checked and resolved before EndRead, so a call that is refused for them
  // leaves the database as it was.
  DBLinkInfo link = {.fromTable = placeOf(from), .toTable = placeOf(to)};
  link.fromFields = LinkFields(document(), database(), link.fromTable).placesOf(fromFields);
  link.toFields = LinkFields(document(), database(), link.toTable).placesOf(toFields);
  link.joinType = SQLJoinType(int32_t(join) - 1);
  link.lookupType = DBLookupType(int32_t(lookup) - 1);
  link.partialMatch = partialMatch;
  // A negative number leaves the index unset, which IndexUsed shows as -1.
  if (index >= 0) link.index = uint16_t(index);
  if (auto e = addToFormerLink(database(), link)) return e;
  proxy().EndRead();
  if (auto e = database().AddLink(link)) return e;
  proxy().TellLinksChanged();
  // This relies on AddLink putting the new link last, also where it has replaced a former one.
  return Item(Count());
}

Status CMTableLinks::Delete(Ready, int32_t index) {
  if (index < 1 || index > Count()) return DISP_E_BADINDEX;
  proxy().EndRead();
  if (auto e = DBRemoveLinkAt(database(), uint16_t(index - 1))) return e;
  proxy().TellLinksChanged();
  return {};
}

}  // namespace vr
