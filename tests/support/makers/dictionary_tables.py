"""The tables of a dictionary.

Each line: code, number in the container, fields; then each tag with its fields. A field with a width is a
text, one with M a memo; the others are numbers of 8 digits.
"""
import collections

LAYOUTS = """
vnt 0 DictName:254 HelpText:254 VerMajor VerMinor VerLetter:2 DictID NViews | tagDctId=DictID
vw 1 ViewID ViewName:254 HelpText:254 NTables NScreens NQueries NGraphics NLinks | ViewId=ViewID
vtb 2 ViewID VTableID TableN | ViewId=ViewID+TableN VTblId=ViewID VTblNum=VTableID
vqr 4 ViewID VQueryID QueryN | ViewId=ViewID+QueryN VQueryId=ViewID VQueryNum=VQueryID
vgp 5 ViewID VGraphID GraphicN | ViewId=ViewID+GraphicN VGraphicId=ViewID VGraphNum=VGraphID
vlk 6 ViewID VLinkID LinkN | ViewId=ViewID+LinkN VLinkId=ViewID VLinkNum=VLinkID
tbl 7 DctTblID PTableID DctTblName:254 HelpText:254 nFields | VTableID=DctTblID
qry 9 DQueryID QueryName:65 HelpText:254 LocName:65 AbsLoc:129 RelLoc:129 | DQueryId=DQueryID
gph 10 DGraphicID GraphName:65 HelpText:254 LocName:65 AbsLoc:129 RelLoc:129 | DGraphicId=DGraphicID
lnk 11 DLinkID LinkName:254 HelpText:254 FromPTblID ToPTblID LookupType PartMatch JoinType NFromFld NIndexes | DLinkId=DLinkID
tfd 12 DctTblID DictFldID FieldN | DTblId=DctTblID+FieldN DTblFldId=DctTblID DFldNum=DictFldID+FieldN
lfd 13 DTblLinkID PFieldID FormName:65 FieldN | DTblLkFNID=DTblLinkID+FieldN DTblLinkID=DTblLinkID DPhyFldID=PFieldID DFormName=FormName
ldx 14 DTLnkIdxID PIndexID IndexN | DLnkIdxNId=DTLnkIdxID+IndexN DLnkIdxId=DTLnkIdxID DPhyIdxId=PIndexID
fld 15 DictFldID FieldName:254 HelpText:254 FormatInfo UserType PFieldID FormName:65 | PDctFldId=DictFldID
ptb 16 PTableID AliasName:65 HelpText:254 SesUserId:65 LocName:65 AbsLoc:129 RelLoc:129 ServerID DictLoc1:129 DictLoc2:129 DirLoc1:129 DirLoc2:129 DbDllName:65 FileType LenInRec nParams nFields nIndexes | tagPTblId=PTableID
psv 17 PTableID ServrName:129 DbName:129 UserId:129 | PSrvrId=PTableID
ptf 18 PTableID PFieldID FieldN | PTblFNId=PTableID+FieldN PhyFldId=PTableID PhyFldNum=PFieldID
ptx 19 PTableID PIdxFldID IndexN | PTblFldNId=PTableID+IndexN PhyTblId=PTableID PIdxFldNum=PIdxFldID
pdx 20 PIndexID IndexName:254 Desc:254 IsValUniq IndexExpr:254 NBytesExpr NIndexes IndexType HasDfFile HasDfTag DfFileName:129 DfTagNam:65 IsCaseSen isAscnding | PIndexId=PIndexID
pxf 21 PIndexID PFieldID FieldN | PIdxFldNId=PIndexID+FieldN PhyFldId=PIndexID PFldNum=PFieldID
pfd 22 PFieldID FieldName:65 HelpText:254 Prefix:65 ValueType NByteFld FileType Picture:65 Alignment Sortable NtFldType NtFldOffs NByteNtFld NDecPlaces | PFldTagId=PFieldID
pfm 23 FormName:65 FormText:M FieldName:65 HelpText:254 | PFormName=FormName
ppm 24 PParamID ParamName:65 PValueType NByteParam Precision Scale ParamValue:M | PParamId=PParamID
ptp 25 PTableID PParamID ParamN | PhyTblId=PTableID+ParamN PhyParamId=PTableID ParamNum=PParamID
scr 28 SecurID SecurType GroupID FormName:51 FormText:M | SecurityId=SecurID
dta 29 BrowseId ValueStr:254 | BrowseId=BrowseId
"""

Layout = collections.namedtuple('Layout', 'number fields tags')


def layout(line):
    fields, tags = (part.split() for part in line.split('|'))
    code, number, *names = fields
    columns = dict((name.split(':') + [''])[:2] for name in names)
    return code, Layout(int(number), columns, dict(tag.split('=') for tag in tags))


TABLES = dict(layout(line) for line in LAYOUTS.strip().splitlines())
