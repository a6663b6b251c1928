// Internal to this folder: lets the host plot the sheets of a drawing one by one, and joins the
// plots in one file.
#pragma once

struct dtarnFile;

// Plots all sheets of the job's drawing into one output file. Returns false after an error, when no
// sheet could be plotted or the file couldn't be written.
bool dtarnDrawingPlot(dtarnFile* job, int sheetCount);
