// The OLAP database manager: a component that opens cubes and gives their members and values. Ours is the
// library x2molap; any other with this class and these interfaces serves as well.
//
//   IOlapDatabaseManager -> IOlapDatabaseOpener -> IOlapConnection -> IOlapCube
//   IOlapCube -> IOlapDimension -> IOlapMember
//   IOlapCube -> ODBECube2 -> IOlapSliceSpec -> IOlapCellValues -> IOlapCellSpec
//
// - All are dual interfaces. The order of their methods is fixed.
//   `unusedN` keeps the place of a method that nobody calls.
// - Texts that go in are wide, end in 0, and may be null, which reads as the empty text. Whoever gets a BSTR
//   frees it, and whoever gets an interface releases it.
// - Out values are only set on success; out interfaces and texts are null after a failure.
// - Objects belong to the thread that made them, or to one thread at a time.
//
// A member's unique name is its path from the top member, each component introduced by two backslashes:
// \\Region\\Germany\\Köln. Generations are counted from 1, levels from the leaves, from 0.
#pragma once
#include "platform/com/basics.h"

namespace vr {

inline constexpr GUID kOlapManagerClass{"48071BD8-A9F0-11D0-954B-00A0C911760E"};
// Where the class is not registered: the library whose DllGetClassObject knows it.
inline constexpr char kOlapManagerLibrary[] = "x2molap.dll";

inline constexpr HRESULT kOlapCancelled = hresult(0x80040001);  // by the user
inline constexpr HRESULT kOlapNoValue = hresult(0x80040002);    // the cell has no facts
inline constexpr HRESULT kOlapNoCell = hresult(0x80040007);     // the cell lies outside what was retrieved
inline constexpr HRESULT kOlapNoSuchDimension = hresult(0x80040005);  // IOlapCube::GetDimension
inline constexpr HRESULT kOlapNoSuchMember = hresult(0x80040006);

// The interfaces all derive from this, so that their own methods follow those of IDispatch.
struct OlapInterface : IDispatch {
 protected:
  ~OlapInterface() = default;
  static constexpr HRESULT kUnused = E_NOTIMPL;
};

// ---- Members and what selects them

struct IOlapMember : OlapInterface {
  static constexpr GUID iid{"6F0B6C10-2A5D-4C0E-9D53-2B1E0C7A1F01"};
  virtual HRESULT GetName(BSTR*) = 0;
  virtual HRESULT GetAlias(BSTR*) = 0;  // Empty when it has none.
  virtual HRESULT GetUniqueName(BSTR*) = 0;
  virtual HRESULT GetGeneration(int16_t*) = 0;

 protected:
  ~IOlapMember() = default;
};

// Members may have this interface too. Then whoever shows their aliases can sort them by these.
struct IOlapAliasOrder : OlapInterface {
  static constexpr GUID iid{"6F0B6C10-2A5D-4C0E-9D53-2B1E0C7A1F0F"};
  // The member's place in its dimension when siblings are sorted by their aliases, and each member comes
  // after its descendants. All members answer 0 if their aliases give the same order as their names.
  virtual HRESULT GetPlaceByAlias(int32_t*) = 0;

 protected:
  ~IOlapAliasOrder() = default;
};

enum class OlapRelation : int32_t {
  Member,
  Children,
  Descendants
};  // the last two without the member itself

struct IOlapFieldFilter : OlapInterface {
  static constexpr GUID iid{"6F0B6C10-2A5D-4C0E-9D53-2B1E0C7A1F02"};
  virtual HRESULT unused1() { return kUnused; }
  virtual HRESULT Set(const char16_t* uniqueName, int32_t relation) = 0;

 protected:
  ~IOlapFieldFilter() = default;
};

// Selects members of one dimension. An empty filter selects none.
struct IOlapMemberFilter : OlapInterface {
  static constexpr GUID iid{"6F0B6C10-2A5D-4C0E-9D53-2B1E0C7A1F03"};
  virtual HRESULT NewFieldFilter(IOlapFieldFilter**) = 0;
  // Without a field filter and with mode 0: all members. Each other call adds what the field filter names.
  // The mode is that of the selection whose members are added (RDOlapDimensionSelection::Mode).
  virtual HRESULT Add(IOlapFieldFilter*, int32_t mode) = 0;
  // The generations in which the selected members lie. E_FAIL when there are none.
  virtual HRESULT GetGenerationRange(int16_t* first, int16_t* count) = 0;
  virtual HRESULT unused4() { return kUnused; }
  virtual HRESULT unused5() { return kUnused; }
  // The selected members in outline order, each before its descendants. S_FALSE and null after the last one.
  virtual HRESULT GetFirstMember(IOlapMember**) = 0;
  virtual HRESULT GetNextMember(IOlapMember**) = 0;

 protected:
  ~IOlapMemberFilter() = default;
};

// Gives the members of an axis of a grid: in outline order, but each after its descendants. A
// dimension may have a member for facts that lack its key. After IOlapCellValues::Retrieve, that member is
// left out if there are no such facts.
struct IOlapMemberEnumerator : OlapInterface {
  static constexpr GUID iid{"6F0B6C10-2A5D-4C0E-9D53-2B1E0C7A1F04"};
  virtual HRESULT Next(int32_t count,
                       IOlapMember** members) = 0;  // S_FALSE: fewer were left; the rest is null
  virtual HRESULT Reset() = 0;

 protected:
  ~IOlapMemberEnumerator() = default;
};

struct IOlapDimension : OlapInterface {
  static constexpr GUID iid{"6F0B6C10-2A5D-4C0E-9D53-2B1E0C7A1F05"};
  virtual HRESULT GetName(BSTR*) = 0;
  virtual HRESULT GetGenerationCount(int16_t*) = 0;
  virtual HRESULT NewMemberFilter(IOlapMemberFilter**) = 0;
  // Keeps the filter for those calls below that ask for filtered members. Null takes it away. The number is
  // the last generation in which the filter selects members; 0 with null.
  virtual HRESULT SetFilter(IOlapMemberFilter*, int16_t lastGeneration) = 0;
  virtual HRESULT GetMember(const char16_t* uniqueName, IOlapMember**) = 0;  // in any letter case
  // The members that the filter selects; with null, all of them.
  virtual HRESULT EnumerateMembers(IOlapMemberFilter*, IOlapMemberEnumerator**) = 0;
  virtual HRESULT unused7() { return kUnused; }
  // With a hierarchy, a root that is no member itself: its children are the top members, the first of which
  // is the default. Without one, the only member.
  virtual HRESULT GetRoot(int16_t* hasHierarchy, IOlapMember**) = 0;
  virtual HRESULT unused9() { return kUnused; }
  virtual HRESULT unused10() { return kUnused; }
  // S_OK while one is given, S_FALSE and null when there is none. `filtered` other than 0: only members that
  // the filter selects, or that have such descendants.
  virtual HRESULT GetFirstChild(IOlapMember*, int16_t filtered, IOlapMember**) = 0;
  virtual HRESULT GetNextSibling(IOlapMember*, int16_t filtered, IOlapMember**) = 0;
  virtual HRESULT unused13() { return kUnused; }
  // Names of generations: both "Region, Level 1" and "Region, Gen 2" mean generation 2. The server driver's
  // columns have these names: the first holds the names of the members, the second their aliases.
  virtual HRESULT ParseGenerationName(const char16_t* name, int16_t* generation, int16_t* isLevel) = 0;
  virtual HRESULT GetGenerationName(int16_t generation, int16_t asLevel, BSTR*) = 0;

 protected:
  ~IOlapDimension() = default;
};

struct IOlapDimensions : OlapInterface {
  static constexpr GUID iid{"6F0B6C10-2A5D-4C0E-9D53-2B1E0C7A1F06"};
  virtual HRESULT GetCount(int16_t*) = 0;
  virtual HRESULT GetItem(int32_t index, IOlapDimension**) = 0;  // from 0

 protected:
  ~IOlapDimensions() = default;
};

// ---- Values

struct IOlapStrings : OlapInterface {
  static constexpr GUID iid{"6F0B6C10-2A5D-4C0E-9D53-2B1E0C7A1F07"};
  virtual HRESULT AddString(const char16_t*) = 0;

 protected:
  ~IOlapStrings() = default;
};

enum class OlapAxis : int32_t { Rows, Columns, Slice };

// Which members a grid needs, by names, aliases or unique names. A dimension that is not added is sliced by
// its default member, and so is one whose slice has no name.
struct IOlapSliceSpec : OlapInterface {
  static constexpr GUID iid{"6F0B6C10-2A5D-4C0E-9D53-2B1E0C7A1F08"};
  virtual HRESULT AddSliceDim(const char16_t* dimension, int32_t axis, IOlapStrings* memberNames) = 0;
  virtual HRESULT AddSliceDimFilter(int32_t axis, IOlapMemberFilter*) = 0;  // the filter knows its dimension

 protected:
  ~IOlapSliceSpec() = default;
};

// Names one cell by members: one for each dimension on rows and columns, in any order.
struct IOlapCellSpec : OlapInterface {
  static constexpr GUID iid{"6F0B6C10-2A5D-4C0E-9D53-2B1E0C7A1F09"};
  virtual HRESULT AddMember(IOlapMember*) = 0;  // in place of another one of its dimension
  virtual HRESULT RemoveMember(IOlapMember*) = 0;
  // kOlapNoValue and kOlapNoCell mean an empty cell, not a failure.
  virtual HRESULT GetValue(double*) = 0;

 protected:
  ~IOlapCellSpec() = default;
};

struct IOlapCellValues : OlapInterface {
  static constexpr GUID iid{"6F0B6C10-2A5D-4C0E-9D53-2B1E0C7A1F0A"};
  virtual HRESULT NewCellSpec(IOlapCellSpec**) = 0;
  virtual HRESULT Retrieve() = 0;  // reads the values of all cells at once

 protected:
  ~IOlapCellValues() = default;
};

// Cell values may have it too: then whoever waits for them can give up.
struct IOlapStoppableCellValues : OlapInterface {
  static constexpr GUID iid{"6F0B6C10-2A5D-4C0E-9D53-2B1E0C7A1F0E"};
  using ShouldStop = int16_t (*)(void* context);
  // Like Retrieve, and asks the caller's thread several times a second whether to stop. Other than 0 ends the
  // reading with kOlapCancelled.
  virtual HRESULT RetrieveUnlessStopped(ShouldStop, void* context) = 0;

 protected:
  ~IOlapStoppableCellValues() = default;
};

// ---- Cubes

struct IOlapCube : OlapInterface {
  static constexpr GUID iid{"0EF06CF7-C249-11D0-9552-00A0C911760E"};
  virtual HRESULT GetDimensions(IOlapDimensions**) = 0;  // the measures are one of them, the last
  virtual HRESULT GetName(BSTR*) = 0;
  virtual HRESULT GetDimension(const char16_t* name, IOlapDimension**) = 0;
  virtual HRESULT Activate(int16_t) = 0;  // with 1, reads the members; nothing here gives another number

 protected:
  ~IOlapCube() = default;
};

// The log-on of the server driver that shows the same cube as tables: the driver's library first, then
// server, user, database and password, and two more texts, which are passed on as they are.
struct IOlapCubeLogOn : OlapInterface {
  static constexpr GUID iid{"A2C82AA1-BC67-11D2-BE9E-00A0C9A413BE"};
  virtual HRESULT GetLogOnTexts(BSTR* library, BSTR* server, BSTR* user, BSTR* database, BSTR* password,
                                BSTR* sixth, BSTR* seventh) = 0;

 protected:
  ~IOlapCubeLogOn() = default;
};

struct ODBECube2 : OlapInterface {
  static constexpr GUID iid{"6B9D0B02-AEFF-11D1-9582-00A0C95A6A5B"};
  virtual HRESULT CreateNewSliceSpecObject(IOlapSliceSpec**) = 0;
  virtual HRESULT GetCellValues(IOlapSliceSpec*, IOlapCellValues**) = 0;
  virtual HRESULT CreateNewStringCollectionObject(IOlapStrings**) = 0;

 protected:
  ~ODBECube2() = default;
};

struct IOlapCubes : OlapInterface {
  static constexpr GUID iid{"6F0B6C10-2A5D-4C0E-9D53-2B1E0C7A1F0B"};
  virtual HRESULT GetCount(int16_t*) = 0;
  virtual HRESULT GetItem(int32_t index, IUnknown**) = 0;  // from 0; ask the item for IOlapCube

 protected:
  ~IOlapCubes() = default;
};

struct IOlapConnection : OlapInterface {
  static constexpr GUID iid{"6F0B6C10-2A5D-4C0E-9D53-2B1E0C7A1F0C"};
  virtual HRESULT GetCubes(IOlapCubes**) = 0;
  virtual HRESULT GetName(BSTR*) = 0;  // that of the database, by which it is opened again
  virtual HRESULT OpenCube(const char16_t* name, IOlapCube**) = 0;

 protected:
  ~IOlapConnection() = default;
};

// ---- The manager

// The kinds of databases that can be opened, from 0: of each the library that serves it, a text for people,
// and a picture.
struct IOlapDatabaseTypes : OlapInterface {
  static constexpr GUID iid{"6F0B6C10-2A5D-4C0E-9D53-2B1E0C7A1F0D"};
  virtual HRESULT GetCount(int16_t*) = 0;
  virtual HRESULT GetTypeName(int32_t index, BSTR*) = 0;
  virtual HRESULT GetDisplayText(int32_t index, BSTR*) = 0;
  virtual HRESULT unused4() { return kUnused; }
  virtual HRESULT GetPicture(int32_t index,
                             uint32_t* bitmap) = 0;  // its number among the resources, see LoadBitmap
  virtual HRESULT ReleasePicture(int16_t index, uint32_t bitmap) = 0;

 protected:
  ~IOlapDatabaseTypes() = default;
};

struct IOlapDatabaseManager : OlapInterface {
  static constexpr GUID iid{"0EF06CF1-C249-11D0-9552-00A0C911760E"};
  virtual HRESULT GetDatabaseTypes(IOlapDatabaseTypes**) = 0;

 protected:
  ~IOlapDatabaseManager() = default;
};

struct IOlapManagerSetup : OlapInterface {
  static constexpr GUID iid{"CF8997D0-3D1B-11D2-BE48-00A0C9A413BE"};
  // Called once, with 0, before the manager is asked for its opener. Ours does nothing then.
  virtual HRESULT SetMode(int32_t) = 0;

 protected:
  ~IOlapManagerSetup() = default;
};

enum OlapOpenFlags : int32_t {
  kOlapOpenStored = 1,   // a report opens its own connection again
  kOlapOpenAlways = 16,  // set in every call; x2molap reads no flags
};

struct IOlapDatabaseOpener : OlapInterface {
  static constexpr GUID iid{"A2C82AA2-BC67-11D2-BE9E-00A0C9A413BE"};
  // Asks the user for a database that is not named, and for a password that is missing or wrong. After a
  // failure, GetErrorInfo tells the reason. `credentials` are pairs USR="..." and PWD="...", or null. The two
  // out texts replace what the caller keeps of the connection; they hold no password.
  virtual HRESULT OpenDatabase(const char16_t* databaseName, const char16_t* library,
                               const char16_t* typeName, const char16_t* connectionString,
                               const char16_t* credentials, int32_t flags, BSTR* newDatabaseName,
                               BSTR* newConnectionString, IOlapConnection**) = 0;

 protected:
  ~IOlapDatabaseOpener() = default;
};

}  // namespace vr
