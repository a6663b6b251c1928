// Inside the library: appearances that the structure model gives to datums. They are created on
// first use.
#pragma once

struct dappAppearance;
struct dvfFile;

dappAppearance* dvfFileGetDatumCurveAppearance(dvfFile* file);  // "ksDatumCurve": red
dappAppearance* dvfFileGetDatumFaceAppearance(dvfFile* file);   // "ksDatumFace": mostly transparent
