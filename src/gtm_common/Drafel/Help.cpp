/*
 * Holds the usage and help texts and prints them on standard output. The help is put together from
 * an introduction, the same usage block that a misunderstood command line gets, and the details,
 * so the usage text has to read well in both places. The texts state rules that the Conversion
 * class enforces, such as -overwrite winning over -append, and need changing together with it.
 */
#include "gtm_common/Drafel/CommandLine.h"

#include <cstdio>

namespace drafel {

namespace {

// In these raw string literals line breaks and blanks are printed as typed, and a closing
// parenthesis directly followed by a double quote would end the text early. The line break after
// the opening parenthesis gives a blank line, which sets the text off from an error message above
// it or from the heading in the help. The blank lines at its end separate it from what follows.
constexpr const char* usage = R"(
usage: Drafel.exe [OPTIONS] SOURCE TARGET [AUXILIARY..]

       OPTIONS: [-append | -overwrite] [-help] [-ig <options>] [-is <options>]
                [-node_reordering <ordering>] [-simplification <file>]
                [-tolerance <value>] [-units <units>] [-verbose] [-version]
                [-working_directory <directory>]

                The following abbreviations are recognised:

                -a == -append
                -o == -overwrite
               -nr == -node_reordering
             -simp == -simplification
                -t == -tolerance
                -u == -units
                -v == -verbose
               -wd == -working_directory


)";

// Ends with the heading for the usage text, so nothing can be printed between the two without
// breaking the layout. Its own first line break puts a blank line above the title.
constexpr const char* introduction = R"(
Drafel:
=======

Drafel converts between mesh file formats. It imports a mesh into a GTM
database, and turns a database or a mesh file into a definition file that can
be viewed in Lumora or, with the ZAQ text of the physics, run in the solver.

Basic usage:
------------
)";

// Starts without a line break, since the usage text before it ends with blank lines. The examples
// follow different paths of the conversion. For finer.gtm new.def old.def the source database is
// read in place, the commands come from G/COMMANDS in old.def, and that file is also handed on as
// the auxiliary file of the export. For wing.cgns wing.def physics.zaq the mesh goes through a
// scratch database, and the lines of the ZAQ text are the commands. With stage.gtm view.def there
// is no auxiliary file, so the definition file gets no physics.
constexpr const char* details = R"(The first file is the source, the second the target, and all others are
auxiliary files. Do not name a file twice, except as source and auxiliary file.

An existing target is not modified unless -o(verwrite) or -a(ppend) is given,
and then only when the conversion succeeds. Appending works only when the
target is a GTM database.

Specifying source, target and auxiliary files:
----------------------------------------------

The type of a file is known by its extension (mesh.res), by a name that is an
extension (grd), or by a type option in front of it (-def mesh.old).

The standard and the alternative type option act alike, except for definition
files: "-def" imports them directly, while "-Def" runs the import filter
Welvane.exe through Pandrel.

Options:
--------

-a | -append
    Add the mesh to an existing GTM database. Names that the database has
    already get a number.

-o | -overwrite
    Replace an existing target. This wins over -append.

-help
    Print this text.

-ig <options>
    Generic options for the mesh import program.

-is <options>
    Specific options for the import filter of the source's format.

-node_reordering <ordering>
    Renumber the nodes of a definition file with physics. The ordering is
    one of the following, without sorting within levels or by ascending or
    descending number of neighbours:

      CM    or CuthillMcKee
      CMA   or CuthillMcKeeAscending
      CMD   or CuthillMcKeeDescending
      RCM   or ReverseCuthillMcKee
      RCMA  or ReverseCuthillMcKeeAscending
      RCMD  or ReverseCuthillMcKeeDescending

-simplification <file>
    For a definition file with physics: a ZAQ text with the object

      TOPOLOGY SIMPLIFICATION:
        Option = Simplify 2D Regions
      END

    which merges the regions of each boundary. The file may also hold a NODE
    ORDERING object; -node_reordering takes priority over it.

-tolerance <value>
    The tolerance for matching meshes, as a fraction of their edges. Writing a
    definition file does not change the value stored in a GTM database.

-units <units>
    The length units of a mesh that has none, and of a definition file without
    physics. Metres, "m", are used when no units are available.

-v | -verbose
    Tell what is being converted. Repeat it to learn more.

-version
    Print the release and the build of this program.

-working_directory <directory>
    Where intermediate files are kept.

Auxiliary files:
----------------

The physics of a definition file comes from one of these:

  -trov       A case file.
  -def, -res  A definition or results file. Of these three, all data sets are
              copied into the new definition file along with the mesh.
              Results follow a new numbering; those of another mesh are left
              out.
  -cmd        A data file of which only ["G/COMMANDS", "EVERY", 0] is copied.
  -zaq        A plain ZAQ text.

The BCF and GCI files of a Trov-Rimbeck grid may be given as auxiliary files,
in place of "-b bcf" and "-g gci" through -is.

Recognised file types:
----------------------

Source and target files

Option   Extensions      Alt. option  Description                 Internal type
-gtm     .gtm                         GTM database                TYPE_GTM
-def     .def .res       -Def         Trov-5 Def/Res file         TYPE_TROV5
-gmo     .gmo                         Trov-5 intermediate file    TYPE_GMO
-geo     .geo            -TROV4       Trov-4                      TYPE_TROV4
-grd     .grd            -GRD         Trov-Rimbeck v2             TYPE_RIMBECK
-qf+     .qf+            -Ferrow      Trov-FerrowPlus             TYPE_FERROW
-trov5   .trov5          -TROV5       Trov 5.1                    TYPE_TROV51
-gem     .gem            -GEM         Trov-Gemra 1.3              TYPE_GEMRA
-cdb     .cdb            -VORYN       VORYN                       TYPE_VORYN
-cgns    .cgns .cgn      -CGNS        CGNS                        TYPE_CGNS
-out     .out .neutral   -Patran      PATRAN Neutral              TYPE_PATRAN
-grid    .grid .gri .pdc -PDC         GridPro/az300               TYPE_GRIDPRO
-msc     .msc .nas       -MSC         MSC/Nastran                 TYPE_NASTRAN
-dorv    .dorv           -DORV        DORV Trov                   TYPE_DORV
-unv     .unv            -IDEAS       IDEAS Universal             TYPE_IDEAS
-cas     .cas            -Corlath     Corlath                     TYPE_CORLATH
-fv      .fv             -Fieldview   Fieldview                   TYPE_FIELDVIEW
-gridgen                 -Gridgen     Pointwise Gridgen           TYPE_GRIDGEN
-plo     .plo            -Plot3d      Plot-3D                     TYPE_PLOT3D
-drelin                  -Drelin      Drelin                      TYPE_DRELIN
-generic .vmi            -Generic     Trov generic file format    TYPE_GENERIC
-user                                 User Import file            TYPE_USER
-wqdb    .wqdb .zvdb     -zvdb        Simulation database         TYPE_WQDB

Lumora itself imports -gtm, -def, -gmo, -qf+ and -cgns, and a -wqdb that is a
CGNS file. All other types need an import program that is not part of it:
TROV5_PANDREL_EXEC names the one to use.

Auxiliary files

Option   Extensions      Alt. option  Description                 Internal type
-def     .def .res       -Def         Trov-5 Def/Res file         TYPE_TROV5
-trov    .trov                        Trov-5 Case file            TYPE_TROV
-zaq     .zaq                         ASCII ZAQ file              TYPE_ZAQ
-bcf     .bcf                         Trov-Rimbeck v2 boundary    TYPE_BCF
                                      condition file
-gci     .gci                         Trov-Rimbeck v2 general     TYPE_GCI
                                      command initialisation
-cmd                                  G/COMMANDS file             TYPE_COMMNDS

Examples:
---------

Import a definition file into a new database, or into an existing one:

  Drafel.exe stator.def stage.gtm
  Drafel.exe -a rotor.def stage.gtm

Import a Trov-Rimbeck grid with its BCF file:

  Drafel.exe -is "-b bcf" grd blade.gtm
  Drafel.exe grd blade.gtm bcf

Write a definition file to look at, and one to run:

  Drafel.exe stage.gtm view.def
  Drafel.exe stage.gtm run.def physics.zaq

Convert a mesh file straight into a definition file to run:

  Drafel.exe wing.cgns wing.def physics.zaq

Refresh the mesh of a definition file:

  Drafel.exe finer.gtm new.def old.def

Tips:
-----

For verbose output of the import add -v to both -is and -ig, or give -v twice.
Use -Def to force the import filter for a definition file.

Current capabilities:
---------------------

All file types except gtm -> gtm.
All file types            -> def with or without physics.
Types that need another import program (see above) only with that.

)";

} // namespace

// Serves a command line that can't be carried out: run() in main.cpp prints its error line first,
// if it has one, then calls this and makes the program exit with 1, whereas the help counts as
// success.
void printUsage() {
    // fputs() adds no line break and interprets no format, so the text appears as it stands, and a
    // percent sign could be added to it without doubling.
    std::fputs(usage, stdout);
}

// Prints the three texts in the order that their headings and blank lines are laid out for.
void printHelp() {
    // The texts are arguments and not the format, so percent signs in them would be printed
    // literally. A further text needs its own %s.
    std::printf("%s%s%s", introduction, usage, details);
}

} // namespace drafel
