// Names of the host's codes for dimensions, for logs. A code without a name gives "UNKNOWN".
#pragma once

const char* dtarnOrdinateStandardName(int standard);  // "ISO"
const char* dtarnWitnessPointTypeName(int type);      // of ZemWitnessPointType: "BREAK START"
