// Inside this folder: the host plots the sheets one by one, and the plots are joined.
#pragma once

struct dtarnFile;

// False when no sheet could be plotted, or not everything could be written (reported).
bool dtarnDrawingPlot(dtarnFile* job, int sheetCount);
