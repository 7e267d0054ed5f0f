# Files of makeresults tell where their boundaries lie.
use strict;
use warnings;
use Test::More;
use File::Basename qw(dirname);
use File::Temp qw(tempdir);
use BASTEL;

my $folder = tempdir(CLEANUP => 1);
my $makeresults = dirname(dirname($INC{'BASTEL.pm'})) . '/bin/makeresults';

sub standardErrorOf {
    my ($call) = @_;
    open my $saved, '>&', \*STDERR or die $!;
    open STDERR, '>', "$folder/errors" or die $!;
    $call->();
    open STDERR, '>&', $saved or die $!;
    open my $errors, '<', "$folder/errors" or die $!;
    return do { local $/; <$errors> } // '';
}

subtest 'objects of a heat exchanger' => sub {
    is(system($makeresults, 'exchanger', "$folder/exchanger.res"), 0);
    my $file = BASTEL::new("$folder/exchanger.res");
    isa_ok($file, 'BASTEL');
    ok(-e "$folder/exchanger.res.lck", 'the file is locked');
    my $zoneOf = sub { $_[0] ? $file->getPhysicsWhereInformation($_[0])->{physicsIndex} : 0 };
    my %expected = (
        'Inlet'        => ['BCP', 'Tube',       ''],
        'Wall Outside' => ['BCP', 'Wall',       ''],
        'Outlet'       => ['BCP', 'Outlet Box', ''],
        'Heater'       => ['VP',  'Tube',       ''],
        'Probe'        => ['ZN',  'Probe',      ''],
        'Tube to Box'  => ['ZIF', 'Tube',       'Outlet Box'],
        'Tube to Wall' => ['ZIF', 'Tube',       'Wall'],
    );
    for my $name (sort keys %expected) {
        my ($type, @domains) = @{$expected{$name}};
        my $where = $file->getPhysicsWhereInformation($name);
        is_deeply([@$where{qw(physicsType zoneId0 zoneId1)}], [$type, map { $zoneOf->($_) } @domains], $name);
    }
    is($file->getPhysicsWhereInformation('Nowhere'), undef);
    cmp_ok($file->getNumberOfPrimitives, '>', 10);
    undef $file;
    ok(!-e "$folder/exchanger.res.lck", 'and free again');
};

subtest 'wrong calls' => sub {
    my $file = 1;
    is(standardErrorOf(sub { $file = BASTEL::new("$folder/none.res") }) =~ /Couldn't initialise bastel context/g, 1);
    is($file, undef);
    my %calls = (
        'Usage: BASTEL::new\(filename\)'                                       => sub { BASTEL->new('a.res') },
        'BASTEL::getNumberOfPrimitives: context is not of type BASTEL'         => sub { BASTEL::getNumberOfPrimitives({}) },
        'BASTEL::DESTROY: context is not a reference'                          => sub { BASTEL::DESTROY(5) },
        'BASTEL::DESTROY: context is not of type BASTEL'                       => sub { BASTEL::DESTROY(\5) },
    );
    for my $message (sort keys %calls) {
        ok(!eval { $calls{$message}->(); 1 });
        like($@, qr/^$message/);
    }
};

done_testing;
