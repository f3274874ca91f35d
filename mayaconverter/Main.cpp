/*
 * Hands the first argument, or an empty text, to the converter and exits with its status.
 */
#include "mayaconverter/application/MayaApp.h"

int main(int count, char** arguments) { return CMayaApp().Run(count > 1 ? FromUtf8(arguments[1]) : L""); }
