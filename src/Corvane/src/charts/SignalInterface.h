#pragma once

#include <cstddef>
#include <cstdio>

// SignalAnalysis for programs in other languages, which get results and messages through callbacks. One call at a time.
extern "C" {

extern void* (*cx_Malloc_callback)(size_t);
extern void* (*cx_Realloc_callback)(void*, size_t);
extern void (*cx_Free_callback)(void*);
extern int (*system_msg_callback)(const char* format, ...);
extern void (*cx_Warning_callback)(const char* text);
// "reference-acoustic-pressure", "reference-length", "reference-velocity"; all are 1 without it.
extern float (*cx_xy_RP_Get_Float_callback)(const char* name);
extern int (*cx_xy_plot_data_callback)(int count, float* x, float* y, int);

void setMallocCallback(decltype(cx_Malloc_callback));
void setReallocCallback(decltype(cx_Realloc_callback));
void setFreeCallback(decltype(cx_Free_callback));
void setMessageCallback(decltype(system_msg_callback));
void setWarningCallback(decltype(cx_Warning_callback));
void setRPGetFloatCallback(decltype(cx_xy_RP_Get_Float_callback));
void setCXXYPlotDataCallback(decltype(cx_xy_plot_data_callback));

void Use_MKL_For_FFT(int option); // 0 prime factors, 1 the math kit on as many samples, 2 the math kit on all
int Get_Number_of_Frequencies(int count);

// The spectrum, or else with plotRaw the signal, of all samples or of those within the range. It is appended to the
// file, or without one handed to the plot callback. statistics: first and last time, mean, variance, minimum, maximum.
// Returns 1, or 0 after a message that tells why there is no curve.
int Process_and_Plot_Signal(int count, const double* values, const double* times, const char* outputPath,
                            const char* window, int smooth, int spectrum, int plotRaw, const char* xFunction,
                            const char* yFunction, int allData, double rangeMin, double rangeMax, double* statistics,
                            int subtractMean);

// The same for pairs of time and value from a file, which are kept until Finish_FFT_Process. Mode 0 reads to the end
// of the file, any other up to the first time that is no number.
void Read_Signal(std::FILE* file, int mode);
int Process_and_Plot(const char* outputPath, const char* window, int smooth, int spectrum, int plotRaw,
                     const char* xFunction, const char* yFunction, int allData, double rangeMin, double rangeMax,
                     double* statistics, int subtractMean);
void Finish_FFT_Process();
}
