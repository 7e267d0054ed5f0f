package BASTEL;

# Asks a solver's definition or results file where its objects lie.
#
#     my $file = BASTEL::new("case.def") or die;
#     my $where = $file->getPhysicsWhereInformation("Inlet") or die "There is no Inlet";
#     print "$where->{physicsType}$where->{physicsIndex} in zone $where->{zoneId0}\n";    # BCP1 in zone 1
#
# physicsType is BCP for boundaries, VP for subdomains, ZN for domains and ZIF for domain interfaces; zoneId1 is the
# other zone of an interface between two, else 0. The file is locked for reading until the object goes.

use strict;
use warnings;
use XSLoader;

our $VERSION = '@PROJECT_VERSION@';
XSLoader::load('BASTEL', $VERSION);

sub CLONE_SKIP { 1 } # objects stay with the thread that made them

1;
