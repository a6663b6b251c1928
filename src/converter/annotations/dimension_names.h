// Names of the host's codes for dimensions, as logs have them. "UNKNOWN" for one without a name.
#pragma once

const char* dtarnOrdinateStandardName(int standard);  // "ISO"
const char* dtarnWitnessPointTypeName(int type);      // of ZemWitnessPointType: "BREAK START"
